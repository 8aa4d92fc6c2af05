// Plain text with the words of a search marked. It makes text nodes only, so anybody's text is safe in it.
import { h, type VNode } from 'vue'
import { splitMatches } from '#ui/chat/engine/text/highlighting.ts'
import { withoutPiledAccents } from '#ui/foundation/texts/piledAccents.ts'

/** With emoji or brackets in it, a node takes the browser a time that grows with the square of its length. */
const NODE = /[^]{1,499}(?:\s|$)|[^]{1,500}/gu

export const marked = (text: string, pattern?: RegExp): (string | VNode)[] =>
  splitMatches(withoutPiledAccents(text), pattern).flatMap<string | VNode>((piece) =>
    piece.marked ? h('mark', piece.text) : (piece.text.match(NODE) ?? ''),
  )

export const MarkedText = ({ text, pattern }: { text: string; pattern?: RegExp }) => marked(text, pattern)
MarkedText.props = ['text', 'pattern']
