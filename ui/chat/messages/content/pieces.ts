// Cuts the raw text of a message into code, mentions, links and text. Nothing of it ever passes through HTML.
import { splitMentions, type MentionPiece } from '#ui/chat/engine/text/mentions.ts'
import type { Message } from '#ui/chat/records/message.ts'
import { CODE_FENCE, parseMessageSegments } from '#ui/widgets/text/codeFences.ts'
import { formatEmojis } from '#ui/widgets/text/emoticons.ts'
import { cutLinks, type TextPiece } from '#ui/widgets/text/formatting.ts'

export type Piece =
  | MentionPiece
  | ({ kind: 'text' } & TextPiece)
  | { kind: 'code'; lang: string; code: string }
  /** What follows after too many pieces, as it was typed. */
  | { kind: 'rest'; text: string }

/** The most pieces in one text: more would take noticeably long to draw. */
const MOST_PIECES = 300

export const codeAsText = ({ lang, code }: { lang: string; code: string }): string =>
  `${CODE_FENCE}${lang}\n${code}\n${CODE_FENCE}`

const textPieces = (text: string) =>
  cutLinks(formatEmojis(text)).map((piece): Piece => ({ kind: 'text', ...piece }))

function cut(text: string, hasMentions: boolean): Piece[] {
  return parseMessageSegments(text).flatMap((segment, at, all): Piece[] => {
    if (segment.type === 'code') return [{ kind: 'code', lang: segment.lang, code: segment.code }]
    // A block of code begins and ends a line by itself.
    const content = all[at - 1] ? segment.content.replace(/^\n/, '') : segment.content
    if (!hasMentions) return textPieces(content)
    return splitMentions(content).flatMap((piece) =>
      piece.kind === 'mention' ? [piece] : textPieces(piece.text),
    )
  })
}

function withinLimit(pieces: Piece[]): Piece[] {
  if (pieces.length <= MOST_PIECES) return pieces
  const rest = pieces
    .slice(MOST_PIECES)
    .map((piece) => (piece.kind === 'code' ? codeAsText(piece) : piece.text))
  return [...pieces.slice(0, MOST_PIECES), { kind: 'rest', text: rest.join('') }]
}

/** The pieces of each message, since its row is made again as the list scrolls. */
const known = new WeakMap<Message, { text: string; type: string; pieces: Piece[] }>()

/** @param text the part of the message that is drawn */
export function piecesOf(message: Message, text: string): Piece[] {
  const { type } = message
  const former = known.get(message)
  if (former?.text === text && former.type === type) return former.pieces
  const pieces = withinLimit(cut(text, message.isMentionType))
  known.set(message, { text, type, pieces })
  return pieces
}
