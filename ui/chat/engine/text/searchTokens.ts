// Cuts what the user searches for into words and quoted phrases.
import { MIN_CHARACTERS_TO_SEARCH_MESSAGES } from '#ui/foundation/values/limits.ts'
import { store } from '#ui/state/store.ts'

export interface FilterTokens {
  /** These are found only as whole words. */
  exact: string[]
  /** These are found anywhere, also within a word. */
  fuzzy: string[]
}

const isPhrase = (token: string) => token.length > 1 && token.startsWith('"') && token.endsWith('"')

/** Phrases keep their quotes; one that the user hasn't closed yet gets its second. */
export function parseSearchQuery(query?: string | null): string[] {
  if (!query) return []
  const open = query.split('"').length % 2 === 0 ? query.lastIndexOf('"') : query.length
  const tokens: string[] = query.slice(0, open).match(/"[^"]+"|\S+/g) ?? []
  if (open < query.length) tokens.push(`${query.slice(open)}"`)
  return tokens
    .map((token) => (isPhrase(token) ? `"${token.slice(1, -1).trim()}"` : token))
    .filter((token) => token.replace(/^"|"$/g, '').length >= MIN_CHARACTERS_TO_SEARCH_MESSAGES)
}

export function getSidebarFilterTokens(): FilterTokens {
  const tokens = parseSearchQuery(store.state.conversationsSidebarFilter)
  const phrases = tokens.filter(isPhrase).map((token) => token.slice(1, -1))
  return {
    // The name after an at sign is marked apart from the words around it.
    exact: phrases.flatMap((phrase) => (phrase.includes('@') ? phrase.split(/\s+/) : phrase)),
    fuzzy: tokens.filter((token) => !isPhrase(token)),
  }
}
