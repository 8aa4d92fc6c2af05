// Plain text with the words of a search marked. It makes text nodes only, so anybody's text is safe in it.
import { h, type VNode } from 'vue'
import { splitMatches } from '#ui/chat/engine/text/highlighting.ts'
import { withoutPiledAccents } from '#ui/foundation/texts/piledAccents.ts'

/**
 * Cuts a text into short nodes: in one with emoji or brackets, the browser's time grows with the square of its length.
 */
const NODE = /[^]{1,499}(?:\s|$)|[^]{1,500}\p{M}*/gu

/**
 * A node that ends in a script without blanks gets a possible line break behind it. Browsers look for the ends of such
 * lines by a dictionary, in all nodes up to the next break.
 */
const BY_DICTIONARY = /[\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]$/u

const nodesOf = (text: string): (string | VNode)[] =>
  (text.match(NODE) ?? ['']).flatMap((node, at, { length }) =>
    at < length - 1 && BY_DICTIONARY.test(node) ? [node, h('wbr')] : node,
  )

export const marked = (text: string, pattern?: RegExp): (string | VNode)[] =>
  splitMatches(withoutPiledAccents(text), pattern).flatMap<string | VNode>((piece) =>
    piece.marked ? h('mark', piece.text) : nodesOf(piece.text),
  )

export const MarkedText = ({ text, pattern }: { text: string; pattern?: RegExp }) => marked(text, pattern)
MarkedText.props = ['text', 'pattern']
