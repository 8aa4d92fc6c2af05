// What is kept of each mail's frame, by the mail's id: it is made anew as the reader scrolls, and is to be as it was.
import { reactive } from 'vue'
import { onEnd } from '#ui/foundation/endings.ts'

/** The height with which each frame begins. */
export const frameHeights = new Map<string, number>()
/** The mails for which the user has asked for the pictures that lie on other servers. */
export const pictured = reactive(new Set<string>())

onEnd('user', () => {
  frameHeights.clear()
  pictured.clear()
})
