// Events by name, as engines publish them: each name has its own arguments.

type Listener<Payload extends unknown[]> = (...payload: Payload) => void

export class Emitter<Events extends Record<keyof Events, unknown[]>> {
  readonly #listeners: { [Name in keyof Events]?: Set<Listener<Events[Name]>> } = {}

  /** Calls the listener at every event of the name; the returned function ends that. */
  on<Name extends keyof Events>(name: Name, listener: Listener<Events[Name]>): () => void {
    const listeners = (this.#listeners[name] ??= new Set())
    listeners.add(listener)
    return () => {
      listeners.delete(listener)
    }
  }

  emit<Name extends keyof Events>(name: Name, ...payload: Events[Name]): void {
    for (const listener of [...(this.#listeners[name] ?? [])]) listener(...payload)
  }

  /** What the next event of the name carries; rejects with the signal's reason when that comes first. */
  next<Name extends keyof Events>(name: Name, signal: AbortSignal): Promise<Events[Name]> {
    return new Promise((resolve, reject) => {
      const end = () => {
        off()
        signal.removeEventListener('abort', abort)
      }
      const abort = () => {
        end()
        reject(signal.reason as Error)
      }
      const off = this.on(name, (...payload) => {
        end()
        resolve(payload)
      })
      if (signal.aborted) abort()
      else signal.addEventListener('abort', abort)
    })
  }
}
