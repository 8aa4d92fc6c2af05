// The chats that a user took off the list, kept per user in the page storage.
import { parseJson } from '#ui/foundation/checks.ts'
import { pageStorage } from '#ui/foundation/pageStorage.ts'

const keyOf = (userId: string) => `closed-conversations-${userId}`

export function storeClosedChats(userId: string, sessionIds: readonly string[]): void {
  pageStorage.setItem(keyOf(userId), JSON.stringify(sessionIds))
}

export function readClosedChats(userId: string): string[] {
  const ids = parseJson(pageStorage.getItem(keyOf(userId)))
  return Array.isArray(ids) ? ids.filter((id) => typeof id === 'string') : []
}
