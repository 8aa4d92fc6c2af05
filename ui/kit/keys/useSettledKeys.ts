// Keys that act on whatever is current, as shortcuts do: for a moment after that has changed by itself they do nothing.
import { watch } from 'vue'
import { isAskedFor, TYPING_PAUSE_MS } from '#ui/kit/keys/user.ts'

export function useSettledKeys(thing: () => string | undefined) {
  let settledAt = -Infinity
  const unsettle = () => (settledAt = performance.now() + TYPING_PAUSE_MS)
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
    /** For keys that come in a row, such as a card's number: once one isn't taken, the others aren't either, until a pause. */
    takesNextInRow(): boolean {
      const isTaken = areSettled()
      if (!isTaken) unsettle()
      return isTaken
    },
  }
}
