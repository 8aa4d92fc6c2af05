// How high each mail was, by its id: its frame is made anew as the reader scrolls, and is to be as high at once.
import { onEnd } from '#ui/foundation/endings.ts'

export const frameHeights = new Map<string, number>()
onEnd('user', () => frameHeights.clear())
