// The way of the user's own messages, up to the server's word that it has them.
import { ChatActions } from '#ui/chat/chat.wire.ts'
import type { ReceiptEvent } from '#ui/chat/chatEvents.wire.ts'
import { applyDeletion } from '#ui/chat/engine/events/deletions.ts'
import { handleMessageStatusChanged } from '#ui/chat/engine/events/receipts.ts'
import { heldSession } from '#ui/chat/engine/lookups.ts'
import { request, sendMessage } from '#ui/chat/engine/senders.ts'
import { inTurn, perLink } from '#ui/chat/engine/turns.ts'
import { MessageStatus, nowTimestamp, statusesBefore, type Message } from '#ui/chat/records/message.ts'
import { commit } from '#ui/state/store.ts'
import type { IDatabaseService } from '#ui/storage/databaseService.ts'

/** Sent and not acknowledged, by id. The local store has them only where it has their session. */
const outbox = perLink(() => new Map<string, Message>())

/** Adds the message, or writes it over its earlier attempt. Alone it would pass for its session's whole history. */
async function keep(db: IDatabaseService, message: Message): Promise<void> {
  const hasHistory = !message.thread_id && heldSession(message.session_id)?.message
  await (hasHistory ? db.addIfSessionMessagesAreStored(message) : db.add(message))
}

function showAsLast(message: Message): void {
  if (!message.thread_id) commit('chat/UPDATE_SESSION_LAST_MESSAGE', message)
}

/** To its session or its thread; also a message that failed, and one whose upload has just finished. */
export function messageSend(message: Message): Promise<void> {
  if (message.isVoiceType) {
    // Its time begins now: the upload may have taken longer than a message may wait.
    message.timestamp = nowTimestamp()
    message.restartTimer()
  }
  return inTurn('a message to send', async (db) => {
    await keep(db, message)
    outbox().set(message.id, message)
    sendMessage(message)
    showAsLast(message)
  })
}

/** For a file whose upload begins. */
export const storeMessage = (message: Message): Promise<void> =>
  inTurn('an upload', (db) => keep(db, message))

export const storeAndUpdateLastSessionMessage = (message: Message): Promise<void> =>
  inTurn('an upload', async (db) => {
    await keep(db, message)
    showAsLast(message)
  })

export const handleMessageFailed = ({
  msg_id,
  session_id,
}: {
  msg_id: string
  session_id: string
}): Promise<void> =>
  inTurn('a failed message', () =>
    handleMessageStatusChanged({ msg_id, session_id, status: MessageStatus.FAILED }),
  )

/** The server has refused to take the message of that id. */
export function handleMessageRefused(id: string): void {
  const message = outbox().get(id)
  outbox().delete(id)
  if (message) void handleMessageFailed({ msg_id: id, session_id: message.session_id })
}

export async function handleMessageSent(
  { msg_id, session_id, timestamp }: ReceiptEvent,
  db: IDatabaseService,
): Promise<void> {
  const message = outbox().get(msg_id)
  outbox().delete(msg_id)
  // Its session's first page may have come while it was on its way, and without it.
  if (message && !(await db.getById(msg_id))) await db.addIfSessionMessagesAreStored(message)
  await handleMessageStatusChanged({ msg_id, session_id, status: MessageStatus.SENT, timestamp })
  const last = heldSession(session_id)?.message
  if (!message || message.deleted || last?.id === msg_id || (last && last.timestamp > timestamp)) return
  // Somebody else's message came in between, and the server has put it first.
  message.advanceStatus(MessageStatus.SENT)
  showAsLast(Object.assign(message, { timestamp }))
}

export function messageDelete(
  sessionId: string,
  messageId: string,
  forEveryone: boolean,
  threadId = '',
): Promise<void> {
  const deletion = { session_id: sessionId, msg_ids: [messageId], ...(threadId && { thread_id: threadId }) }
  return inTurn('a deletion', async (db) => {
    request(ChatActions.DELETE_MESSAGES, { ...deletion, for_everyone: forEveryone })
    const message = await db.getById(messageId)
    // The server says nothing about a message that never reached it.
    if (message && statusesBefore(MessageStatus.SENT).includes(message.status))
      await applyDeletion(db, sessionId, [messageId])
  })
}
