// Mentions in the text of a message: "[", the user's id, ":", the name at that time, "]".
import { t } from '#ui/foundation/internationalisation.ts'
import { Contact } from '#ui/state/directory/contact.ts'
import { session } from '#ui/state/session/session.ts'
import { store } from '#ui/state/store.ts'

// The name has a limit, or a text of many unclosed mentions would be read to its end for each of them.
const MENTION = /\[(\w{8}-\w{4}-\w{4}-\w{4}-\w{12}):([^\]\n]{0,200})\]/g

export interface MentionPiece {
  kind: 'mention'
  /** The markup as it was written. */
  text: string
  userId: string
  name: string
}

export type TextPiece = { kind: 'text'; text: string } | MentionPiece

/** Cuts a text into mentions and what lies between them. Views build nodes from these, never markup. */
export function splitMentions(text: string): TextPiece[] {
  const pieces: TextPiece[] = []
  let end = 0
  for (const { 0: markup, 1: userId = '', 2: name = '', index } of text.matchAll(MENTION)) {
    if (index > end) pieces.push({ kind: 'text', text: text.slice(end, index) })
    pieces.push({ kind: 'mention', text: markup, userId, name })
    end = index + markup.length
  }
  if (end < text.length) pieces.push({ kind: 'text', text: text.slice(end) })
  return pieces
}

/** Whom a mention names, and what the reader sees of it. A mention of somebody unknown stays as it was written. */
export function describeMention({ userId, name, text }: MentionPiece): {
  who: 'me' | 'contact' | 'deleted' | 'unknown'
  label: string
} {
  const user = store.getters.getContactByUserId(userId)
  if (!user) return { who: 'unknown', label: text }
  if (!(user instanceof Contact)) return { who: 'deleted', label: `@${name} (${t('chat.deleted')})` }
  return { who: userId === session.currentUserId ? 'me' : 'contact', label: `@${name}` }
}

const replaceMentions = (text: string, show: (mention: MentionPiece) => string): string =>
  splitMentions(text)
    .map((piece) => (piece.kind === 'mention' ? show(piece) : piece.text))
    .join('')

/** Plain text with every mention as the reader sees it. */
export const formatMentionMessage = (message: string): string =>
  replaceMentions(message, (mention) => describeMention(mention).label)

/** Plain text in which only mentions of the directory's contacts are replaced. */
export const extractMentionContent = (message: string): string =>
  replaceMentions(message, (mention) =>
    store.state.contacts?.getByUserId(mention.userId) ? `@${mention.name}` : mention.text,
  )
