// Tells from somebody's sound, frame by frame, whether they talk.
import { levelOf } from './sound.ts'

const TALKING_LEVEL = 0.01
/** A pause between two words doesn't end the talking. */
const PAUSE_MS = 700

export class TalkingMeter {
  isTalking = false
  #lastHeard = -Infinity

  /**
   * Follows the sound, and gives whether `isTalking` has changed.
   * @param isOpen whether the others hear it
   */
  follow(sound: Int16Array | undefined, isOpen: boolean): boolean {
    const now = performance.now()
    if (isOpen && sound && levelOf(sound) > TALKING_LEVEL) this.#lastHeard = now
    const isTalking = isOpen && now - this.#lastHeard < PAUSE_MS
    const hasChanged = isTalking !== this.isTalking
    this.isTalking = isTalking
    return hasChanged
  }
}
