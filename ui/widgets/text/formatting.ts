// A user's text with its links and emoji: as pieces to draw, or as HTML for screens that need markup.
import { formatEmojis } from '#ui/widgets/text/emoticons.ts'
import { decodeTags, escapeText } from '#ui/foundation/texts/escaping.ts'
import {
  getFormattedUrl,
  LINK_DETECTION_REGEX,
  mayHoldLink,
  splitUrlAndPunctuation,
} from '#ui/widgets/text/links.ts'

export interface TextPiece {
  text: string
  /** Makes the piece a link. */
  href?: string
}

export function cutLinks(text: string): TextPiece[] {
  if (text && !mayHoldLink(text)) return [{ text }]
  const escaped = escapeText(text)
  const pieces: TextPiece[] = []
  const addText = (from: number, to?: number) => {
    const between = escaped.slice(from, to)
    if (between) pieces.push({ text: decodeTags(between) })
  }
  let at = 0
  for (const { 0: found, index } of escaped.matchAll(LINK_DETECTION_REGEX)) {
    const { url } = splitUrlAndPunctuation(decodeTags(found))
    addText(at, index)
    pieces.push({ text: url, href: getFormattedUrl(url) })
    at = index + escapeText(url).length
  }
  addText(at)
  return pieces
}

const LINK_ATTRIBUTES =
  'target="_blank" rel="noopener noreferrer" style="text-decoration: underline; color: var(--chat_bubble_link_color, var(--accent-text))"'

/** Takes escaped text. */
function urlify(text: string): string {
  return text.replaceAll(LINK_DETECTION_REGEX, (found) => {
    const { url, punctuation } = splitUrlAndPunctuation(decodeTags(found))
    const link = escapeText(url)
    return `<a href="${getFormattedUrl(link)}" ${LINK_ATTRIBUTES}>${link}</a>${escapeText(punctuation)}`
  })
}

export const formatPlainTextSegment = escapeText

export const formatEmojisAndLinks = (message: string): string => formatEmojis(urlify(escapeText(message)))
