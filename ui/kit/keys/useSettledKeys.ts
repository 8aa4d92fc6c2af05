// Keys that act on whatever is current, as shortcuts do: for a moment after that has changed by itself they do nothing.
import { watch } from 'vue'
import { isAskedFor } from '#ui/kit/keys/user.ts'

/** Longer than for a press: a number or a sentence that was meant for the former thing has pauses. */
const SETTLING_MS = 1200

export function useSettledKeys(thing: () => string | undefined) {
  let settledAt = -Infinity
  const unsettle = () => (settledAt = performance.now() + SETTLING_MS)
  const areSettled = () => performance.now() >= settledAt
  watch(
    thing,
    (_, former) => {
      if (isAskedFor()) settledAt = -Infinity
      else if (former) unsettle()
    },
    { flush: 'sync' },
  )
  return {
    areSettled,
    unsettle,
    /** For keys that come in a row, as a card's number does: the rest of it ends with a pause. */
    takesNextInRow(): boolean {
      const isTaken = areSettled()
      if (!isTaken) unsettle()
      return isTaken
    },
  }
}
