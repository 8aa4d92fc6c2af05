// Marks the words of the current search in the messages that it found.
import { h, type VNode } from 'vue'
import { splitMatches, tokenPattern } from '#ui/chat/engine/text/highlighting.ts'
import { getSidebarFilterTokens } from '#ui/chat/engine/text/searchTokens.ts'
import { store } from '#ui/state/store.ts'

export const searchPatternFor = (messageId: string): RegExp | undefined =>
  store.getters.messagesSearchResultIds.has(messageId) ? tokenPattern(getSidebarFilterTokens()) : undefined

export const marked = (text: string, pattern?: RegExp): (string | VNode)[] =>
  splitMatches(text, pattern).map((piece) => (piece.marked ? h('mark', piece.text) : piece.text))

export const MarkedText = ({ text, pattern }: { text: string; pattern?: RegExp }) => marked(text, pattern)
MarkedText.props = ['text', 'pattern']
