// Plain text with the words of a search marked. It makes text nodes only, so anybody's text is safe in it.
import { h, type VNode } from 'vue'
import { splitMatches } from '#ui/chat/engine/text/highlighting.ts'

export const marked = (text: string, pattern?: RegExp): (string | VNode)[] =>
  splitMatches(text, pattern).map((piece) => (piece.marked ? h('mark', piece.text) : piece.text))

export const MarkedText = ({ text, pattern }: { text: string; pattern?: RegExp }) => marked(text, pattern)
MarkedText.props = ['text', 'pattern']
