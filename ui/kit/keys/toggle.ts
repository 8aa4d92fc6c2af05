// Switches something on and off that can also go off by itself, as a microphone does that somebody else mutes.
import { watch } from 'vue'

/** A user who presses so soon after the thing went off hasn't seen that yet. */
const UNSEEN_MS = 1000
/** A server has answered a press by then, or has refused it. */
const ANSWER_MS = 5000

/**
 * Returns the function that a press calls to switch the thing over. A press that was meant to switch it off, and comes right
 * after somebody else has done so, doesn't switch it on again.
 * @param isOwnDoing whether the user has just switched it off by something else, as by answering a call
 */
export function toggleOf(
  isOn: () => boolean,
  change: (isWanted: boolean) => unknown,
  isOwnDoing = () => false,
) {
  let wentOffAt = -Infinity
  /** When the user pressed to switch it off, until it changes. */
  let pressedAt = -Infinity
  const noteChange = (isOnNow: boolean) => {
    const now = performance.now()
    if (!isOnNow && now > pressedAt + ANSWER_MS && !isOwnDoing()) wentOffAt = now
    pressedAt = -Infinity
  }
  watch(isOn, noteChange, { flush: 'sync' })
  return (): unknown => {
    const isWanted = !isOn()
    if (isWanted && performance.now() < wentOffAt + UNSEEN_MS) return undefined
    pressedAt = isWanted ? -Infinity : performance.now()
    return change(isWanted)
  }
}
