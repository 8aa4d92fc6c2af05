// A thread's name in one line.
import { formatMentionMessage } from '#ui/chat/engine/text/mentions.ts'
import { THREAD_NAME_MAX_LENGTH } from '#ui/foundation/values/limits.ts'

/** Shortens a name to the allowed length. Half an emoji at its end is left out. */
export const shownName = (name: string): string =>
  formatMentionMessage(name)
    .slice(0, THREAD_NAME_MAX_LENGTH)
    .replace(/\p{Surrogate}$/u, '')
    .replaceAll(/\r?\n/g, ' ')
