// The pattern by which found messages mark the words of the current search.
import { tokenPattern } from '#ui/chat/engine/text/highlighting.ts'
import { getSidebarFilterTokens } from '#ui/chat/engine/text/searchTokens.ts'
import { store } from '#ui/state/store.ts'

export const searchPatternFor = (messageId: string): RegExp | undefined =>
  store.getters.messagesSearchResultIds.has(messageId) ? tokenPattern(getSidebarFilterTokens()) : undefined
