// The one place where a page handles Escape. Whatever can be dismissed subscribes here: one press closes what was opened last.
import { getCurrentScope, onScopeDispose, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { isComposing } from '#ui/kit/keys/isComposing.ts'

export interface EscapeOptions {
  /** Whether there is something to close, asked at each press. What becomes active again counts as opened last. */
  active?: MaybeRefOrGetter<unknown>
}

interface Subscriber {
  callback: (event: KeyboardEvent) => void
  active: MaybeRefOrGetter<unknown>
}

/** Oldest first. */
const stack: Subscriber[] = []
let isListening = false

function answer(event: KeyboardEvent): void {
  // A press that ends the choice of an input method isn't meant for the page.
  if (event.key !== 'Escape' || event.repeat || isComposing(event)) return
  stack.findLast(({ active }) => toValue(active))?.callback(event)
}

/** The subscription ends with the component or scope that made it, or by the function that this gives. */
export function useEscapeKey(
  callback: (event: KeyboardEvent) => void,
  { active = true }: EscapeOptions = {},
): () => void {
  if (!isListening) {
    isListening = true
    window.addEventListener('keydown', answer)
  }
  const subscriber: Subscriber = { callback, active }
  stack.push(subscriber)

  function leave(): void {
    const at = stack.indexOf(subscriber)
    if (at >= 0) stack.splice(at, 1)
  }

  const unwatch = watch(
    () => Boolean(toValue(active)),
    (isOpen) => {
      if (!isOpen) return
      leave()
      stack.push(subscriber)
    },
    { flush: 'sync' },
  )
  function unsubscribe(): void {
    unwatch()
    leave()
  }
  if (getCurrentScope()) onScopeDispose(unsubscribe)
  return unsubscribe
}
