// Events whose listeners may forbid what they announce.
import type { EventEmitter } from 'node:events'

/** Tells the listeners and gives whether the announced thing may happen. */
export function ask(emitter: EventEmitter, name: string, details: object = {}): boolean {
  const event = {
    ...details,
    defaultPrevented: false,
    preventDefault() {
      event.defaultPrevented = true
    },
  }
  emitter.emit(name, event)
  return !event.defaultPrevented
}
