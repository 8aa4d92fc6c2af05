// Who has got and seen a message: what the others report about the user's messages, and what the user has read.
import type { CarbonSeenEvent, ListEvent, ReceiptEvent } from '#ui/chat/chatEvents.wire.ts'
import { emitter, ThreadEventsInternal } from '#ui/chat/engine/emitter.ts'
import { heldSession } from '#ui/chat/engine/lookups.ts'
import { sendMessageSeen } from '#ui/chat/engine/senders.ts'
import { confirmRead, noteRead } from '#ui/chat/engine/sync/unconfirmedReads.ts'
import { clearThreadUnreadAndEmitClearEvent } from '#ui/chat/engine/threadCounts.ts'
import { inTurn } from '#ui/chat/engine/turns.ts'
import type { ChatSession } from '#ui/chat/records/chatSession.ts'
import { MessageStatus, type Message } from '#ui/chat/records/message.ts'
import { perLink } from '#ui/session/link/perLink.ts'
import { commit, dispatch } from '#ui/state/store.ts'
import type { IDatabaseService } from '#ui/storage/databaseService.ts'

const { DELIVERED, SEEN } = MessageStatus

/** By session: the id of a message that the user saw on another device before it arrived here. */
export const lastCarbonSeenMsgIdBySession = perLink(() => new Map<string, string>())

export async function handleMessageStatusChanged(change: {
  msg_id: string
  session_id: string
  status: string
  timestamp?: bigint
}): Promise<void> {
  const { msg_id: id, session_id: sessionId, status, timestamp } = change
  await dispatch('chat/updateMessageStatus', { msgId: id, sessionId, status, timestamp })
  emitter.emit('chat_message_update_status', { id, status, timestamp })
}

export const handleMessageDelivered = ({ msg_id, session_id }: ReceiptEvent): Promise<void> =>
  handleMessageStatusChanged({ msg_id, session_id, status: DELIVERED })

export async function handleMessageDeliveredList(event: ListEvent, db: IDatabaseService): Promise<void> {
  const { msg_ids, session_id: sessionId } = event
  await db.advanceStatus(msg_ids, DELIVERED)
  if (msg_ids.includes(heldSession(sessionId)?.message?.id ?? ''))
    commit('chat/UPDATE_SESSION_LAST_MESSAGE_STATUS', { sessionId, status: DELIVERED })
  for (const id of msg_ids) emitter.emit('chat_message_update_status', { id, status: DELIVERED })
  emitter.emit('chat_message_list_delivered', event)
}

export async function handleMessageSeen({ msg_id, session_id, from }: ReceiptEvent): Promise<void> {
  emitter.emit('chat_message_update_status', { id: msg_id, status: SEEN, seenFromAnotherUser: from })
  await dispatch('chat/updateMessageStatusCumulative', { msgId: msg_id, sessionId: session_id, status: SEEN })
}

export async function handleThreadMessageDelivered(event: ReceiptEvent, db: IDatabaseService): Promise<void> {
  await db.advanceStatus([event.msg_id], DELIVERED)
  emitter.emit(ThreadEventsInternal.MESSAGE_DELIVERED, event)
}

export async function handleThreadMessageDeliveredList(
  event: ListEvent,
  db: IDatabaseService,
): Promise<void> {
  await db.advanceStatus(event.msg_ids, DELIVERED)
  emitter.emit(ThreadEventsInternal.MESSAGE_LIST_DELIVERED, event)
}

export async function handleThreadMessageSeen(event: ReceiptEvent): Promise<void> {
  const { msg_id: msgId, session_id: sessionId } = event
  await dispatch('chat/updateMessageStatusCumulative', { msgId, sessionId, status: SEEN })
  emitter.emit(ThreadEventsInternal.MESSAGE_SEEN, event)
}

/** The user has read up to the message, here or on another device. */
async function applyRead(db: IDatabaseService, read: Omit<CarbonSeenEvent, 'timestamp'>): Promise<void> {
  const { msg_id: id, session_id, thread_id: threadId, unread = 0 } = read
  if (threadId) await clearThreadUnreadAndEmitClearEvent(db, threadId, unread)
  else commit('chat/SET_SESSION_UNREAD', { session_id, unread })
  await dispatch('chat/updateMessageStatusCumulative', {
    msgId: id,
    sessionId: session_id,
    status: SEEN,
    incoming: true,
  })
  emitter.emit('chat_message_update_status', {
    id,
    status: SEEN,
    isLocalSeen: true,
    // The thread's id says that all of the thread is read.
    ...(threadId && unread === 0 && { threadId }),
  })
}

export async function handleMessageCarbonSeen(event: CarbonSeenEvent, db: IDatabaseService): Promise<void> {
  const { msg_id, session_id, thread_id } = event
  if (!thread_id && heldSession(session_id)?.message?.id !== msg_id && !(await db.getById(msg_id)))
    lastCarbonSeenMsgIdBySession().set(session_id, msg_id)
  await applyRead(db, event)
  if (!event.unread) await confirmRead(db, session_id, thread_id)
}

/** Views give the newest message that the user can see: it stands for all before it. */
export async function messageSendSeen(
  message?: Message | null,
  sessionRead = false,
  threadId = '',
): Promise<void> {
  if (!message) return
  await inTurn('a message that was read', async (db) => {
    sendMessageSeen(message, sessionRead, threadId)
    await noteRead(db, message.session_id, threadId)
    await applyRead(db, { msg_id: message.id, session_id: message.session_id, thread_id: threadId })
  })
}

export async function sessionMarkRead({ unread, marked_unread, message }: ChatSession): Promise<void> {
  if (unread > 0 || marked_unread) await messageSendSeen(message, marked_unread)
}
