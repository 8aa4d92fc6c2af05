// What happens to a message after it was sent: edits, reactions, pins, and the server's word on who saw it.
import { ReactionStatus, type ChatActions, type ChatReply, type MessageRecord } from '#ui/chat/chat.wire.ts'
import type {
  EditEvent,
  PinEvent,
  ReactionEvent,
  RecordedEvent,
  SessionEvent,
} from '#ui/chat/chatEvents.wire.ts'
import { emitter } from '#ui/chat/engine/emitter.ts'
import { applyDeletion } from '#ui/chat/engine/events/deletions.ts'
import {
  constructEventMessage,
  fileIncomingMessage,
  isFirstArrival,
} from '#ui/chat/engine/events/incoming.ts'
import { isOwn } from '#ui/chat/engine/lookups.ts'
import { markAnswered } from '#ui/chat/engine/unanswered.ts'
import { MessageType, toMilliseconds, type Message } from '#ui/chat/records/message.ts'
import { MessageFactory } from '#ui/chat/records/messageFactory.ts'
import { applyReaction, MessageInfo } from '#ui/chat/records/reactions.ts'
import { isMessageRecord } from '#ui/chat/records/serverRecords.ts'
import { nextTask } from '#ui/foundation/nextTask.ts'
import { noteServerTime } from '#ui/foundation/time/serverNow.ts'
import { useModalsStore } from '#ui/state/modals.ts'
import { pinia } from '#ui/state/pinia.ts'
import { session } from '#ui/state/session/session.ts'
import { commit, dispatch } from '#ui/state/store.ts'
import type { IDatabaseService } from '#ui/storage/databaseService.ts'
import { chunks } from '#ui/storage/tables/connection.ts'

/** How many changed messages are stored in one transaction, so that none takes long enough to be felt. */
const CHANGES_AT_ONCE = 100

export async function handleChatMessageEdited(event: EditEvent): Promise<void> {
  const { msg_id: id, session_id: sessionId, body, subtype, msg_type } = event
  const editedTimestamp = BigInt(event.edited_timestamp ?? event.timestamp)
  const type = subtype || msg_type || MessageType.TEXT
  // Other events tell the server's time by their `timestamp`, which an edit may lack.
  noteServerTime(toMilliseconds(editedTimestamp))
  markAnswered('edit', id)
  await dispatch('chat/updateMessageEditStatus', { id, sessionId, body, editedTimestamp, newType: type })
  emitter.emit('chat_message_edited', { id, body, editedTimestamp, type })
}

export async function handleMessageReaction(event: ReactionEvent, db: IDatabaseService): Promise<void> {
  const message = await db.getById(event.msg_id)
  if (!message) {
    emitter.emit('chat_message_reaction_update', { id: event.msg_id, reaction_delta: event })
    return
  }
  message.reaction_info = applyReaction(message.reaction_info, event)
  await db.update(message)
  const isNews = event.from !== session.currentUserId && event.reaction_status !== ReactionStatus.DELETE
  if (isNews && isOwn(message) && !message.deleted) emitter.emit('message_reaction_notify', message, event)
  emitter.emit('chat_message_reaction_update', message)
}

const pinning =
  (kind: string) =>
  async (event: PinEvent, db: IDatabaseService): Promise<void> => {
    if (!(await isFirstArrival(db, event.id))) return
    const message = isMessageRecord(event.message) ? event.message : null
    await dispatch('chat/updateSessionPinnedMessage', { ...event, message })
    await fileIncomingMessage(constructEventMessage(event, { event: kind, user_id: event.user_id }))
  }

export const handleMessagePinned = pinning('message_pinned')
export const handleMessageUnpinned = pinning('message_unpinned')

export function handlePinnedMessageRemoved({ session_id }: SessionEvent): void {
  commit('chat/UPDATE_SESSION_PINNED_MESSAGE', { session_id, message: null })
}

/** Newer servers report more than this client knows; it stays in the conversation all the same. */
export async function handleUnsupportedEvent(event: RecordedEvent, db: IDatabaseService): Promise<void> {
  if (await isFirstArrival(db, event.id))
    await fileIncomingMessage(constructEventMessage(event, { ...event }))
}

export async function handleMessageInfoFetched(
  reply: ChatReply<typeof ChatActions.FETCH_MESSAGE_INFO>,
  db: IDatabaseService,
): Promise<void> {
  const message = await db.getById(reply.actionid ?? '')
  if (!message) return
  message.messageInfo = new MessageInfo(reply)
  emitter.emit('chat_message_update_info', message)
  if (useModalsStore(pinia).messageInfoModalData === message.id)
    emitter.emit('chat_message_info_fetched', message)
}

const idsOf = (records: MessageRecord[]) => records.map(({ id }) => id)
const isDeleted = ({ body }: MessageRecord) => Boolean(body.deleted)

/**
 * Applies what happened to older messages while the user was away. There may be thousands, of which most have come with
 * the same synchronisation.
 */
export async function handleMessagesModified(records: MessageRecord[], db: IDatabaseService): Promise<void> {
  for (const some of chunks(records, CHANGES_AT_ONCE)) {
    const stored = new Map((await db.getByIds(idsOf(some))).map((message) => [message.id, message]))
    const known = some.filter(({ id }) => stored.get(id)?.deleted === false)
    const deleted = Map.groupBy(known.filter(isDeleted), ({ session_id }) => session_id)
    for (const [sessionId, gone] of deleted) await applyDeletion(db, sessionId, idsOf(gone))
    const messages = known
      .filter((record) => !isDeleted(record))
      .map((record) => MessageFactory.createMessage(record))
    await dispatch('chat/updateMessages', messages)
    for (const message of messages) tellDifferences(message, stored.get(message.id))
    await nextTask()
  }
}

/** Tells the views what has changed, since they may already show the stored state. */
function tellDifferences(message: Message, stored?: Message): void {
  const { id, status, type, timestamp } = message
  const editedTimestamp = BigInt(message.edited_timestamp ?? 0)
  if (editedTimestamp !== BigInt(stored?.edited_timestamp ?? 0))
    emitter.emit('chat_message_edited', { id, body: message.text, editedTimestamp, type })
  if (JSON.stringify(message.reaction_info) !== JSON.stringify(stored?.reaction_info))
    emitter.emit('chat_message_reaction_update', message)
  if (isOwn(message) && status !== stored?.status)
    emitter.emit('chat_message_update_status', { id, status, timestamp })
}
