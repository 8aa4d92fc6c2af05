// Leads each finished download to whoever waits for its name, and keeps it for a while when nobody does yet.
import type { FileReadyPayload } from '#host/types/data.ts'

const FILE_READY_PENDING_TTL_MS = 60_000

type Callback = (payload: FileReadyPayload) => void

/**
 * A callback crosses from the page as a new function each time, so the page's side of the bridge numbers its callbacks
 * and a listener is known by that number.
 */
export class FileReadyRouter {
  readonly #callbacks = new Map<string, Map<number, Callback>>()
  readonly #parked = new Map<string, { payload: FileReadyPayload; expiry: ReturnType<typeof setTimeout> }>()

  readonly receive = (payload: FileReadyPayload): void => {
    const { filename } = payload
    const waiting = this.#callbacks.get(filename)
    if (waiting) {
      for (const callback of [...waiting.values()]) callback(payload)
      return
    }
    this.cancel(filename)
    const expiry = setTimeout(() => this.#parked.delete(filename), FILE_READY_PENDING_TTL_MS)
    this.#parked.set(filename, { payload, expiry })
  }

  /** A parked download is handed over at once, and the callback isn't kept. */
  readonly on = (filename: string, id: number, callback: Callback): void => {
    const parked = this.#parked.get(filename)
    if (parked) {
      this.cancel(filename)
      callback(parked.payload)
      return
    }
    const waiting = this.#callbacks.get(filename) ?? new Map<number, Callback>()
    if (!waiting.has(id)) waiting.set(id, callback)
    this.#callbacks.set(filename, waiting)
  }

  readonly off = (filename: string, id: number): void => {
    const waiting = this.#callbacks.get(filename)
    waiting?.delete(id)
    if (waiting && waiting.size > 0) return
    this.#callbacks.delete(filename)
    this.cancel(filename)
  }

  readonly cancel = (filename: string): void => {
    clearTimeout(this.#parked.get(filename)?.expiry)
    this.#parked.delete(filename)
  }
}
