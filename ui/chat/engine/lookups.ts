// Short ways to what the engine looks up all the time.
import type { MessageRecord } from '#ui/chat/chat.wire.ts'
import { sortPinnedSessions } from '#ui/chat/engine/store/chatState.ts'
import type { ChatSession } from '#ui/chat/records/chatSession.ts'
import { session } from '#ui/state/session/session.ts'
import { store } from '#ui/state/store.ts'

export const heldSession = (id: string): ChatSession | undefined => store.getters['chat/sessionsById'].get(id)

export const isOwn = ({ body }: MessageRecord): boolean => body.from === session.currentUserId

export const getSortedPinnedSessions = (movedId = ''): ChatSession[] =>
  sortPinnedSessions(
    store.state.chat.sessions.filter(({ pinned_timestamp }) => pinned_timestamp),
    movedId,
  )

/** Keeps only groups, and chats with somebody who is or was in the directory. */
export const filterValidSessions = <Session extends { group?: unknown; remote?: string }>(
  sessions: readonly Session[],
): Session[] =>
  sessions.filter(({ group, remote = '' }) => !!group || !!store.getters.getContactByUserId(remote))
