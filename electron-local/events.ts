// Events whose listeners may forbid what they announce.
import type { EventEmitter } from 'node:events'

/** Tells the listeners, and gives whether what is announced may happen. Some get `further` arguments after the event. */
export function ask(
  emitter: EventEmitter,
  name: string,
  details: object = {},
  ...further: unknown[]
): boolean {
  const event = {
    ...details,
    defaultPrevented: false,
    preventDefault() {
      event.defaultPrevented = true
    },
  }
  emitter.emit(name, event, ...further)
  return !event.defaultPrevented
}
