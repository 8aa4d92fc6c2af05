// The socket of a room. Page and server both ask and answer on it. A lost socket is opened again.
import { isRecord, parseRecord, textOrEmpty } from '#ui/foundation/checks.ts'
import { SIGN_OF_LIFE_MS } from '#ui/foundation/signOfLife.ts'
import { ROOM_CLOSED_FOR_GOOD, RoomMethod } from '#ui/meetings/media.wire.ts'
import { ROOM_PROTOCOL, type RoomResponseFrame } from '#ui/meetings/room.wire.ts'

const ANSWER_TIMEOUT_MS = 10_000
const FIRST_PAUSE_MS = 1000
const LONGEST_PAUSE_MS = 8000

/** The link seems to be open, but no answer comes. */
export class RoomSilence extends Error {}

interface SignallingListener {
  opened(): void
  /** The link is lost. A new one is opened unless `close` is called right after. */
  lost(): void
  /** The server has closed the room to the user for good. */
  closed(): void
  told(notice: { method: string }): void
}

export class Signalling {
  readonly #address: string
  readonly #listener: SignallingListener
  readonly #waiting = new Map<number, PromiseWithResolvers<unknown>>()
  #socket: WebSocket | undefined
  #retry: ReturnType<typeof setTimeout> | undefined
  #signsOfLife: ReturnType<typeof setInterval> | undefined
  #lastId = 0

  constructor(address: string, listener: SignallingListener) {
    this.#address = address
    this.#listener = listener
    this.#open(0)
  }

  /** Rejects with what the server says, and when no answer comes. */
  async ask(method: string, data: object): Promise<unknown> {
    if (this.#socket?.readyState !== WebSocket.OPEN) throw new Error('The room has no link')
    const id = ++this.#lastId
    const answer = Promise.withResolvers<unknown>()
    this.#waiting.set(id, answer)
    const timer = setTimeout(
      () => answer.reject(new RoomSilence('The room has not answered')),
      ANSWER_TIMEOUT_MS,
    )
    this.#send({ request: true, id, method, data })
    try {
      return await answer.promise
    } finally {
      clearTimeout(timer)
      this.#waiting.delete(id)
    }
  }

  /** Opens a new link in place of one on which nothing comes. */
  renew(): void {
    this.#drop()
    this.#listener.lost()
    this.#open(0)
  }

  close(): void {
    clearTimeout(this.#retry)
    this.#drop()
  }

  #open(tries: number): void {
    let openedAt = Infinity
    const socket = new WebSocket(this.#address, ROOM_PROTOCOL)
    this.#socket = socket
    socket.onopen = () => {
      openedAt = performance.now()
      this.#signsOfLife = setInterval(() => {
        // The protocol has no smaller question than this one.
        this.ask(RoomMethod.REQUEST, { method: 'queryRoom', target: 'room' }).catch(() => {})
      }, SIGN_OF_LIFE_MS)
      this.#listener.opened()
    }
    socket.onmessage = ({ data }) => this.#take(String(data))
    // A `close` event follows each error, so errors need no handler.
    socket.onclose = ({ code }) => {
      this.#drop()
      if (openedAt < Infinity) this.#listener.lost()
      // A server that accepts the socket and drops it at once counts as one that can't be reached.
      const hasServed = performance.now() - openedAt > FIRST_PAUSE_MS
      if (code === ROOM_CLOSED_FOR_GOOD) this.#listener.closed()
      else if (hasServed) this.#open(0)
      else {
        const pause = Math.min(FIRST_PAUSE_MS * 2 ** tries, LONGEST_PAUSE_MS)
        this.#retry = setTimeout(() => this.#open(tries + 1), pause)
      }
    }
  }

  #drop(): void {
    clearInterval(this.#signsOfLife)
    const socket = this.#socket
    this.#socket = undefined
    if (socket) {
      socket.onopen = socket.onmessage = socket.onclose = null
      socket.close()
    }
    for (const { reject } of this.#waiting.values()) reject(new Error('The link to the room has gone'))
  }

  #send(frame: object): void {
    this.#socket?.send(JSON.stringify(frame))
  }

  #take(text: string): void {
    const frame = parseRecord(text)
    if (!frame) return
    if (frame.response) {
      const answer = this.#waiting.get(Number(frame.id))
      const response = frame as unknown as RoomResponseFrame
      if (response.ok) answer?.resolve(response.data)
      else answer?.reject(new Error(response.errorReason))
    } else if (frame.method === RoomMethod.NOTIFICATION && isRecord(frame.data)) {
      this.#send({ response: true, id: frame.id, ok: true, data: {} })
      this.#listener.told({ ...frame.data, method: textOrEmpty(frame.data.method) })
    }
  }
}
