// Plain text with the words of a search marked. It makes text nodes only, so anybody's text is safe in it.
import { h, type VNode } from 'vue'
import { splitMatches } from '#ui/chat/engine/text/highlighting.ts'

/** With emoji or brackets in it, a node takes the browser a time that grows with the square of its length. */
const NODE = /[^]{1,499}(?:\s|$)|[^]{1,500}/gu

/** Marks stacked on one letter take it such a time, too. No language has as many. */
const STACK = /(\p{M}{30})\p{M}+/gu

export const marked = (text: string, pattern?: RegExp): (string | VNode)[] =>
  splitMatches(text.replaceAll(STACK, '$1'), pattern).flatMap<string | VNode>((piece) =>
    piece.marked ? h('mark', piece.text) : (piece.text.match(NODE) ?? ''),
  )

export const MarkedText = ({ text, pattern }: { text: string; pattern?: RegExp }) => marked(text, pattern)
MarkedText.props = ['text', 'pattern']
