// A thread's name in one line.
import { formatMentionMessage } from '#ui/chat/engine/text/mentions.ts'
import { THREAD_NAME_MAX_LENGTH } from '#ui/foundation/values/limits.ts'

/** Cut in the middle of an emoji, the name would end in half a character. */
export const shownName = (name: string): string =>
  formatMentionMessage(name)
    .slice(0, THREAD_NAME_MAX_LENGTH)
    .replace(/\p{Surrogate}$/u, '')
    .replaceAll(/\r?\n/g, ' ')
