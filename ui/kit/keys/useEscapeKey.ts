// The one place where a page handles Escape. Whatever can be dismissed subscribes here, and the newest answers first.
import { getCurrentScope, onScopeDispose, toValue, type MaybeRefOrGetter } from 'vue'

export interface EscapeOptions {
  /** Older subscribers don't see a press that this one has answered. */
  intercept?: boolean
  /** Whether the subscriber takes part, asked at each press. */
  active?: MaybeRefOrGetter<unknown>
}

interface Subscriber {
  callback: (event: KeyboardEvent) => void
  intercept: boolean
  active: MaybeRefOrGetter<unknown>
}

/** Oldest first. */
const stack: Subscriber[] = []
let isListening = false

function answer(event: KeyboardEvent): void {
  // A press that ends the choice of an input method isn't meant for the page.
  if (event.key !== 'Escape' || event.repeat || event.isComposing) return
  for (const subscriber of stack.toReversed()) {
    // An earlier answer to the same press may have removed it.
    if (!stack.includes(subscriber) || !toValue(subscriber.active)) continue
    subscriber.callback(event)
    if (subscriber.intercept) return
  }
}

/** The subscription ends with the component or scope that made it, or by `unsubscribe`. */
export function useEscapeKey(
  callback: (event: KeyboardEvent) => void,
  { intercept = false, active = true }: EscapeOptions = {},
) {
  if (!isListening) {
    isListening = true
    window.addEventListener('keydown', answer)
  }
  const subscriber: Subscriber = { callback, intercept, active }
  stack.push(subscriber)

  function unsubscribe(): void {
    const at = stack.indexOf(subscriber)
    if (at >= 0) stack.splice(at, 1)
  }

  /** Makes the subscriber the newest, as a dialog does each time it opens. */
  function bumpToEnd(): void {
    if (!stack.includes(subscriber)) return
    unsubscribe()
    stack.push(subscriber)
  }

  if (getCurrentScope()) onScopeDispose(unsubscribe)
  return { unsubscribe, bumpToEnd }
}
