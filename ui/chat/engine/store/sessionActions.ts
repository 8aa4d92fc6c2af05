// The actions of the `chat` module that add, change and delete sessions, in the local store too.
import { database } from '#ui/chat/engine/chatDatabase.ts'
import { findThreadsInWork, giveUpTexts } from '#ui/chat/engine/deletedChats.ts'
import { getSortedPinnedSessions } from '#ui/chat/engine/lookups.ts'
import { findSession } from '#ui/chat/engine/store/chatState.ts'
import type { Context } from '#ui/chat/engine/store/context.ts'
import { ChatSession, type ChatSessionRecord } from '#ui/chat/records/chatSession.ts'
import { nowTimestamp } from '#ui/chat/records/message.ts'
import { session as signedIn } from '#ui/state/session/session.ts'
import { commit as commitRoot, dispatch, store } from '#ui/state/store.ts'
import { ParticipantSQLiteService } from '#ui/storage/facades.ts'

interface Deletion {
  sessions: string[]
  /** The session comes back at once: it stays selected and keeps its draft. */
  skipSelectFirst?: boolean
}

function isOnScreen({ id, remote, remote_extension }: ChatSession): boolean {
  const { selectedExtension, selectedSession, selectedArchived } = store.state
  if (selectedExtension) return selectedExtension.extension === remote_extension
  return selectedSession === id || (!!selectedArchived && selectedArchived === remote)
}

/** A session that was moved onto the time of another stays below that one. */
function incrementPinnedTimestamp({ commit }: Context, movedId: string): void {
  const pinned = getSortedPinnedSessions(movedId)
  const at = pinned.findIndex(({ id }) => id === movedId)
  if (at < 0 || at === pinned.length - 1) return
  for (const { id, pinned_timestamp } of pinned.slice(0, at))
    commit('SET_SESSION_PINNED', { session_id: id, timestamp: pinned_timestamp + 1n })
}

export const sessionActions = {
  updateSessions({ commit }: Context, records?: readonly ChatSessionRecord[]): void {
    if (records) commit('UPDATE_SESSIONS', records)
  },

  async createSession({ commit }: Context, record: ChatSessionRecord): Promise<void> {
    const session = new ChatSession(record)
    // This comes first, since it fails once the user is gone, whose session must not stay for the next one.
    const db = database()
    commit('UPSERT_SESSION', session)
    commitRoot('conversationsPushChatSession', session)
    await db.upsert(session)
  },

  /** The state changes first: what happens to the session during the write would be lost otherwise. */
  async updateSession({ commit }: Context, record: ChatSessionRecord): Promise<void> {
    const session = new ChatSession(record)
    const db = database()
    commit('UPSERT_SESSION', session)
    commitRoot('conversationsUpdateChatSession', session)
    await db.upsert(session)
  },

  async deleteSessions({ state, commit }: Context, which: string[] | Deletion = []): Promise<void> {
    const { sessions: ids, skipSelectFirst } = Array.isArray(which)
      ? ({ sessions: which } as Deletion)
      : which
    if (ids.length === 0) return
    const db = database()
    const threadsInWork = await findThreadsInWork(db)
    await db.deleteMultiple(ids)
    await Promise.all(
      ids.flatMap((id) => [db.clear(id, true), db.deleteAllFromSession(id), db.clearParticipants(id)]),
    )
    const shown = ids.map((id) => findSession(state, id)).find((held) => held && isOnScreen(held))
    // The other deleted sessions leave the list first, so that none of them is opened in place of the one on screen.
    commitRoot(
      'conversationsDeleteChatSessions',
      ids.filter((id) => id !== shown?.id),
    )
    if (shown && !skipSelectFirst) await dispatch('selectFirstSession', shown.id)
    if (shown) commitRoot('conversationsDeleteChatSessions', [shown.id])
    for (const id of ids) {
      if (!skipSelectFirst) giveUpTexts(id, threadsInWork)
      commit('DELETE_SESSION', id)
    }
  },

  incrementPinnedTimestamp,
  reorderPinnedSessions(context: Context, pin: { session_id: string; timestamp: bigint }): void {
    context.commit('SET_SESSION_PINNED', pin)
    incrementPinnedTimestamp(context, pin.session_id)
  },

  async addParticipants(
    { commit }: Context,
    added: { session_id: string; participants: string[] },
  ): Promise<void> {
    commit('INCREMENT_SESSION_PARTICIPANTS', added)
    // Where no members are stored, none are added: a list of only the new ones would pass for the whole.
    if ((await ParticipantSQLiteService.get(added.session_id)).length === 0) return
    const rows = added.participants.map((user_id) => ({ user_id }))
    await ParticipantSQLiteService.addMultiple(added.session_id, rows)
  },

  async removeParticipant(
    { commit }: Context,
    { session_id, participant }: { session_id: string; participant: string },
  ): Promise<void> {
    if (participant !== signedIn.currentUserId) {
      commit('DECREMENT_SESSION_PARTICIPANTS', session_id)
      await ParticipantSQLiteService.delete(session_id, participant)
      return
    }
    commit('CLEAR_SESSION_PARTICIPANTS', session_id)
    commit('DEACTIVATE_SESSION', session_id)
    commit('UPDATE_SESSION_PINNED_MESSAGE', { session_id, message: null })
    await ParticipantSQLiteService.clear(session_id)
  },

  /** A call with that extension has ended, which moves its chat up. The stored message keeps its time. */
  refreshSessionLastMessageTimestamp({ state, commit }: Context, extension?: string): void {
    const userId = store.state.contacts?.getByExtension(extension ?? '')?.user_id
    const session = userId ? state.sessions.find(({ remote }) => remote === userId) : undefined
    if (session)
      commit('UPDATE_SESSION_LAST_MESSAGE_TIMESTAMP', { sessionId: session.id, timestamp: nowTimestamp() })
  },
}
