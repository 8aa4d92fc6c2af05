// The requests that the engine itself makes of the chat server. Nothing is queued: without a link they are dropped.
import {
  ChatActions,
  ChatField,
  MessagesFetchDirection,
  ThreadActions,
  type ChatRequests,
  type Timestamp,
} from '#ui/chat/chat.wire.ts'
import { ChatActionIds } from '#ui/chat/engine/actionIds.ts'
import { MessageType, type Message } from '#ui/chat/records/message.ts'
import { send } from '#ui/session/link/link.ts'
import { store } from '#ui/state/store.ts'

export function request<Action extends keyof ChatRequests>(
  action: Action,
  fields: ChatRequests[Action],
  actionid?: string,
): void {
  send({ action, ...fields, actionid })
}

/** Makes an empty text undefined, since undefined fields aren't sent. */
export const unlessEmpty = (text?: string): string | undefined => (text === '' ? undefined : text)

export const capLimitToServerMax = (count: number): number =>
  Math.min(count, store.state.chat.config.maxMessagesCount)

export function sendMessageDelivered(event: {
  session_id: string
  msg_id: string
  msg_type: string
  timestamp: Timestamp
  thread_id?: string
}): void {
  const { session_id, msg_id, msg_type, timestamp, thread_id } = event
  request(ChatActions.DELIVERED, {
    session_id,
    msg_id,
    for_event: msg_type === MessageType.EVENT,
    msg_timestamp: timestamp,
    thread_id: unlessEmpty(thread_id),
  })
}

/** Reports in one request that the messages after the boundary have been delivered. */
export function sendMessageDeliveredList(
  messages: readonly { id: string; timestamp: Timestamp }[],
  session_id: string,
  boundary = 0n,
  thread_id?: string,
): void {
  const newer = messages.filter(({ timestamp }) => BigInt(timestamp) > boundary)
  if (newer.length === 0) return
  const msg_timestamp = newer.map(({ timestamp }) => BigInt(timestamp)).reduce((a, b) => (a > b ? a : b))
  request(ChatActions.LIST_DELIVERED, {
    session_id,
    msg_ids: newer.map(({ id }) => id),
    msg_timestamp,
    thread_id,
  })
}

export function sendMessageSeen(
  { session_id, id, timestamp }: Message,
  sessionRead: boolean,
  threadId: string,
): void {
  request(ChatActions.SEEN, {
    session_id,
    msg_id: id,
    msg_timestamp: timestamp,
    [ChatField.SESSION_READ]: sessionRead,
    thread_id: unlessEmpty(threadId),
  })
}

export function fetchMessages(actionId: string, session_id: string, count: number, lastMsgId?: string): void {
  const direction = MessagesFetchDirection.UP
  const page = { session_id, direction, last_msg_id: lastMsgId, count: capLimitToServerMax(count) }
  request(ChatActions.FETCH_MESSAGES, page, actionId)
}

export interface ThreadPageRequest {
  actionId: string
  sessionId: string
  threadId: string
  /** With 0 the server decides how many replies it gives. */
  count: number
  lastMsgId?: string
  limitMsgId?: string
  direction?: MessagesFetchDirection
}

export function fetchThreadMessages(page: ThreadPageRequest): void {
  const fields = {
    session_id: page.sessionId,
    thread_id: page.threadId,
    direction: page.direction ?? MessagesFetchDirection.UP,
    count: page.count ? capLimitToServerMax(page.count) : undefined,
    last_msg_id: unlessEmpty(page.lastMsgId),
    limit_msg_id: unlessEmpty(page.limitMsgId),
  }
  request(ThreadActions.FETCH_MESSAGES, fields, page.actionId)
}

export function fetchMessage(msg_id: string, session_id: string, actionId: string): void {
  request(ChatActions.FETCH_MESSAGE, { session_id, msg_id }, actionId)
}

export function fetchSession(session_id: string, actionId?: string): void {
  request(ChatActions.FETCH_SESSION, { session_id }, actionId)
}

export function fetchSessionUserHasBeenAddedTo(sessionId: string): void {
  fetchSession(sessionId, ChatActionIds.FETCH_ADDED_SESSION)
}

export function fetchGroupParticipants(session_id: string): void {
  request(ChatActions.FETCH_PARTICIPANTS, { session_id }, session_id)
}

/** Asks for all that has changed since the timestamp; without one, for all that there is. */
export function fetchSessionsViaFile(timestamp: bigint | null, actionId: string): void {
  request(ChatActions.SYNC, { timestamp }, actionId)
}
