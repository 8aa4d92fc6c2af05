// A count that doesn't flicker: what is read as soon as it arrives never shows in it.
import { refDebounced } from '@vueuse/core'
import { computed, type ComputedRef } from 'vue'

/** Longer than a message takes from its arrival until the server hears that the user has seen it. */
const SETTLING = 250
/** The longest wait, for when messages come so fast that the count never settles. */
const LONGEST = 1000

/** Falls at once, and grows when the larger count has lasted for a moment. */
export function useSettledCount(count: () => number): ComputedRef<number> {
  const settled = refDebounced(computed(count), SETTLING, { maxWait: LONGEST })
  return computed(() => Math.min(count(), settled.value))
}
