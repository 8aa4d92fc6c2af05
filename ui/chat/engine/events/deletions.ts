// Messages that were deleted, and all that followed from them: last message, pin, counts, quotes, transfers.
import { ThreadActions } from '#ui/chat/chat.wire.ts'
import type { ListEvent } from '#ui/chat/chatEvents.wire.ts'
import { MSG_COUNT } from '#ui/chat/engine/actionIds.ts'
import { emitter, ThreadEventsInternal } from '#ui/chat/engine/emitter.ts'
import { heldSession, isOwn } from '#ui/chat/engine/lookups.ts'
import { fetchSession, request } from '#ui/chat/engine/senders.ts'
import { saveThread } from '#ui/chat/engine/threadCounts.ts'
import { markAnswered } from '#ui/chat/engine/unanswered.ts'
import { MessageStatus, type Message } from '#ui/chat/records/message.ts'
import { FileSharingModule } from '#ui/files/fileSharing.ts'
import { dispatch } from '#ui/state/store.ts'
import type { IDatabaseService } from '#ui/storage/databaseService.ts'

/** Takes the messages out of everything but the counts. */
export async function applyDeletion(
  db: IDatabaseService,
  sessionId: string,
  msgIds: string[],
): Promise<void> {
  if (msgIds.length === 0) return
  for (const id of msgIds) FileSharingModule.cancel(id)
  await db.markMultipleAsDeletedForSession(sessionId, msgIds)
  await dispatch('chat/updatePinnedMessageIfDeleted', { sessionId, msgIds })
  await dispatch('chat/updateCachedRepliedMessageIfDeleted', msgIds)
  emitter.emit('chat_messages_deleted', { sessionId, msgIds })

  if (!msgIds.includes(heldSession(sessionId)?.message?.id ?? '')) return
  const messages = await db.get(sessionId, MSG_COUNT)
  await dispatch('chat/updateLastMessageIfDeleted', { sessionId, msgIds, messages })
  // The server may have older messages than the local store.
  if (!heldSession(sessionId)?.message) fetchSession(sessionId)
}

/** Reads the messages before they are deleted, newest first, without those that were deleted already. */
async function readDeleted(
  db: IDatabaseService,
  msgIds: string[],
): Promise<{ messages: Message[]; areAllStored: boolean }> {
  const found = await Promise.all(msgIds.map((id) => db.getById(id)))
  const messages = found.filter((message): message is Message => !!message && !message.deleted)
  return {
    messages: messages.sort((a, b) => Number(b.timestamp - a.timestamp)),
    areAllStored: !found.includes(null),
  }
}

export async function handleChatMessagesDeleted(event: ListEvent, db: IDatabaseService): Promise<void> {
  const { session_id: sessionId, msg_ids: msgIds } = event
  markAnswered('deletion', ...msgIds)
  const { messages, areAllStored } = await readDeleted(db, msgIds)
  await dispatch('chat/updateUnreadCountIfUnreadMessagesDeleted', { sessionId, msgIds, messages })
  await applyDeletion(db, sessionId, msgIds)
  // Only the server knows whether the messages that aren't stored were unread.
  if (!areAllStored && heldSession(sessionId)?.unread) fetchSession(sessionId)
}

export async function handleThreadMessagesDeleted(event: ListEvent, db: IDatabaseService): Promise<void> {
  const { session_id: sessionId, thread_id: threadId = '', msg_ids: msgIds } = event
  markAnswered('deletion', ...msgIds)
  const { messages, areAllStored } = await readDeleted(db, msgIds)
  await applyDeletion(db, sessionId, msgIds)
  const thread = await db.getThreadById(threadId)
  if (!thread?.unread) return
  if (!areAllStored) request(ThreadActions.FETCH_MODIFIED, { modified_since: event.timestamp - 1n })
  const unread = messages.filter((message) => !isOwn(message) && message.status !== MessageStatus.SEEN)
  if (unread.length === 0) return
  thread.unread = Math.max(0, thread.unread - unread.length)
  await saveThread(db, thread)
  const ids = unread.map(({ id }) => id)
  emitter.emit(ThreadEventsInternal.UNREAD_MESSAGES_DELETED, sessionId, threadId, ids)
}
