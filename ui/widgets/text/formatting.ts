// A user's text cut at its links, as pieces to draw.
import { decodeTags, escapeText } from '#ui/foundation/texts/escaping.ts'
import {
  getFormattedUrl,
  LINK_DETECTION_REGEX,
  mayHoldLink,
  splitUrlAndPunctuation,
} from '#ui/widgets/text/links.ts'

export interface TextPiece {
  text: string
  /** The address of a piece that is a link. */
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
