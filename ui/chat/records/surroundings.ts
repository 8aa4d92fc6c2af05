// Looks up names for the chat's records. These lie below the store and can't import it, so the engine hands over the
// functions.
import type { ChatSession } from '#ui/chat/records/chatSession.ts'
import type { t } from '#ui/foundation/internationalisation.ts'

/** A contact of the directory, or the record of somebody who has left it. */
export interface ChatUser {
  readonly user_id: string
  readonly name: string
  readonly extension?: string
}

interface Surroundings {
  /** Translates a text. It isn't imported, since the records also load where there is no page, and so no texts. */
  translate(key: Parameters<typeof t>[0], named: Record<string, string>): string
  currentUserId(): string
  userById(userId: string): ChatUser | undefined
  /** Finds only those who are in the directory. */
  contactById(userId: string): ChatUser | undefined
  sessionById(sessionId: string): ChatSession | undefined
}

export const surroundings: Surroundings = {
  translate: (key) => key,
  currentUserId: () => '',
  userById: () => undefined,
  contactById: () => undefined,
  sessionById: () => undefined,
}

export function setSurroundings(given: Surroundings): void {
  Object.assign(surroundings, given)
}
