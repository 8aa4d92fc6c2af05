// A chat session: a conversation with one colleague or with a group.
import { Message, type MessageBody, type MessageRecord, type Timestamp } from '#ui/chat/records/message.ts'

export const ChatSessionType = { SINGLE_CHAT: 'chat', GROUP_CHAT: 'group_chat' } as const
export const ChatGroupType = { STANDARD: 'standard', SHARED: 'shared' } as const

export interface ChatGroup {
  name?: string
  /** User id of the group's administrator. */
  admin?: string
  participant_count?: number
  active?: boolean | number
  muted?: boolean | number
  group_type?: string
  /** The icon's file record as JSON text. */
  icon?: string
  /** Changes with the group's members. */
  participants_hash?: string | null
}

/** A message that somebody pinned in the session. */
export interface PinnedMessage {
  id: string
  type: string
  body?: MessageBody
  timestamp?: Timestamp
  edited_timestamp?: Timestamp | null
  /** Who pinned it. */
  user_id?: string | null
  /** When, as decimal text. */
  pin_timestamp?: string
  /** An event names the message that it is about. */
  message?: { id: string }
}

/** The same as the chat server sends it: the message inside, and who pinned it when around it. */
interface PinRecord {
  message: PinnedMessage
  user_id: string
  timestamp: Timestamp
}

export interface ChatSessionRecord {
  id?: string
  session_id?: string
  type?: string
  unread?: number
  remote?: string
  group?: ChatGroup
  last_delivered_msg_id?: string
  pinned_message?: PinnedMessage | PinRecord | null
  pinned_timestamp?: Timestamp
  marked_unread?: boolean
  threads?: unknown[]
  message?: MessageRecord | Message | null
}

export class ChatSession {
  id: string
  type: string
  unread: number
  remote: string | undefined
  group: ChatGroup | undefined
  last_delivered_msg_id: string | undefined
  /** When this record was made, in milliseconds. */
  timestamp: number
  pinned_message: PinnedMessage | null
  /** Not 0 while the session is pinned; orders the pinned ones. */
  pinned_timestamp: bigint
  marked_unread: boolean
  threads: unknown[]
  /** The session's last message. */
  message: Message | null

  constructor(record: ChatSessionRecord = {}) {
    this.id = record.id ?? record.session_id ?? ''
    this.type = record.type ?? ''
    this.unread = record.unread ?? 0
    this.remote = record.remote
    this.group = record.group
    this.last_delivered_msg_id = record.last_delivered_msg_id
    this.timestamp = Date.now()
    this.pinned_message = record.pinned_message ? readPin(record.pinned_message) : null
    this.pinned_timestamp = BigInt(record.pinned_timestamp ?? 0)
    this.marked_unread = record.marked_unread ?? false
    this.threads = record.threads ?? []
    const message = record.message ?? null
    this.message = message === null || message instanceof Message ? message : new Message(message)
  }
}

function readPin(pin: PinnedMessage | PinRecord): PinnedMessage {
  // Only a message has an id of its own.
  if ('id' in pin) return { ...pin, timestamp: BigInt(pin.timestamp ?? 0) }
  const timestamp = BigInt(pin.timestamp)
  return { ...pin.message, user_id: pin.user_id, timestamp, pin_timestamp: String(timestamp) }
}
