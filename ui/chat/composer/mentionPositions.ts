// Where the mentions stand in a composer's text, through every change of it, and how they are written for sending.
import type { MentionPosition } from '#ui/chat/records/messageDraft.ts'

export interface Written {
  text: string
  mentions: readonly MentionPosition[]
  caret: number
}

/** Replaces a range. A mention that the range touches inside stops being one; those after it move. */
export function splice(
  { text, mentions }: Omit<Written, 'caret'>,
  from: number,
  to: number,
  insertion: string,
): Written {
  const shift = insertion.length - (to - from)
  return {
    text: text.slice(0, from) + insertion + text.slice(to),
    caret: from + insertion.length,
    mentions: mentions.flatMap((mention) => {
      if (mention.end < from) return mention
      return mention.start >= to ? { ...mention, start: mention.start + shift, end: mention.end + shift } : []
    }),
  }
}

/**
 * Gives the new places of the mentions after the user has changed the text. A deletion that touches a mention takes all
 * of it.
 */
export function updateMentionIndex(before: Omit<Written, 'caret'>, text: string, caret: number): Written {
  if (before.mentions.length === 0) return { text, caret, mentions: before.mentions }
  // The change ends at the caret, which tells "aa" typed before "a" from "aa" typed after it.
  const former = before.text
  let tail = 0
  while (tail < Math.min(text.length - caret, former.length) && text.at(-1 - tail) === former.at(-1 - tail))
    tail++
  let from = 0
  while (from < Math.min(text.length, former.length) - tail && text[from] === former[from]) from++
  const to = former.length - tail
  const insertion = text.slice(from, text.length - tail)
  if (insertion || from === to) return { ...splice(before, from, to, insertion), caret }

  const touched = before.mentions.filter(({ start, end }) => start < to && end >= from)
  return splice(
    before,
    Math.min(from, ...touched.map(({ start }) => start)),
    Math.max(to, ...touched.map(({ end }) => end + 1)),
    '',
  )
}

/** What the user has typed of a mention, from the at sign to the caret. Empty when the user isn't writing one. */
export function mentionQuery({ text, mentions, caret }: Written): string {
  const at = caret === 0 ? -1 : text.lastIndexOf('@', caret - 1)
  if (at < 0 || !/^[ \n]?$/.test(text.charAt(at - 1)) || mentions.some(({ start }) => start === at)) return ''
  const query = text.slice(at, caret)
  return query === '@ ' ? '' : query
}

export function insertMention(
  written: Written,
  { user_id, name }: { user_id: string; name: string },
): Written {
  const start = written.text.lastIndexOf('@', written.caret - 1)
  const after = splice(written, start, written.caret, `@${name} `)
  return { ...after, mentions: [...after.mentions, { user_id, name, start, end: start + name.length }] }
}

/** The text with its mentions as markup, and their users from the last to the first. */
export function writeMarkup({ text, mentions }: Omit<Written, 'caret'>): {
  content: string
  userIds: string[]
} {
  const lastFirst = mentions
    .filter(({ start, end, name }) => text.slice(start, end + 1) === `@${name}`)
    .sort((a, b) => b.start - a.start)
  let content = text
  // A bracket in a name would end the markup early.
  for (const { start, end, user_id, name } of lastFirst)
    content = `${content.slice(0, start)}[${user_id}:${name.replaceAll(']', ')')}]${content.slice(end + 1)}`
  return { content: content.trim(), userIds: lastFirst.map(({ user_id }) => user_id) }
}

/** Where the caret goes instead when a key or a click would put it inside a mention; otherwise undefined. */
export function stepOverMention({ mentions, caret }: Written, by: string): number | undefined {
  for (const { start, end } of mentions) {
    if (by === 'ArrowLeft' && caret > start && caret <= end + 1) return start
    if (by === 'ArrowRight' && caret >= start && caret <= end) return end + 1
    if (by === 'click' && caret > start && caret <= end) return end + 1
  }
  return undefined
}
