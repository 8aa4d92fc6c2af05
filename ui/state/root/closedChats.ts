// The chats that a user took off the list, kept per user in the page storage.
import { parseJson } from '#ui/foundation/checks.ts'

const keyOf = (userId: string) => `closed-conversations-${userId}`

export function storeClosedChats(userId: string, sessionIds: readonly string[]): void {
  localStorage.setItem(keyOf(userId), JSON.stringify(sessionIds))
}

export function readClosedChats(userId: string): string[] {
  const ids = parseJson(localStorage.getItem(keyOf(userId)))
  return Array.isArray(ids) ? ids.filter((id) => typeof id === 'string') : []
}
