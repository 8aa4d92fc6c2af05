// A chat session: a conversation with one colleague or with a group.
import type { ChatGroup, MessageRecord, PinRecord, Timestamp } from '#ui/chat/chat.wire.ts'
import { Message } from '#ui/chat/records/message.ts'
import { MessageDraft, type MentionPosition } from '#ui/chat/records/messageDraft.ts'
import { MessageFactory } from '#ui/chat/records/messageFactory.ts'
import { surroundings } from '#ui/chat/records/surroundings.ts'
import { drafts } from '#ui/foundation/drafts.ts'
import { serverNow } from '#ui/foundation/time/serverNow.ts'

export type { ChatGroup }

export const ChatSessionType = { SINGLE_CHAT: 'chat', GROUP_CHAT: 'group_chat' } as const
/** The members of a shared group see what was written before they joined. */
export const ChatGroupType = { STANDARD: 'standard', SHARED: 'shared' } as const

/** The record of a message that somebody pinned; `MessageFactory` makes a message of it. */
export interface PinnedMessage extends MessageRecord {
  /** Who pinned it. */
  user_id?: string | null
  /** When it was pinned, as decimal text. */
  pin_timestamp?: string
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
  /** The other party's user id, unless it is a group. */
  remote: string | undefined
  group: ChatGroup | undefined
  last_delivered_msg_id: string | undefined
  /** When this record was made, in milliseconds. */
  timestamp: number
  pinned_message: PinnedMessage | null
  /** The pin's place among the others, in nanoseconds; 0 while the session isn't pinned. */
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
    this.timestamp = serverNow()
    this.pinned_message = record.pinned_message ? readPin(record.pinned_message) : null
    this.pinned_timestamp = BigInt(record.pinned_timestamp ?? 0)
    this.marked_unread = record.marked_unread ?? false
    this.threads = record.threads ?? []
    const message = record.message ?? null
    this.message = !message || message instanceof Message ? message : MessageFactory.createMessage(message)
  }

  /** The group's name. */
  get name(): string | undefined {
    return this.group?.name
  }

  set name(name: string | undefined) {
    if (this.group) this.group.name = name
  }

  get participant_count(): number | undefined {
    return this.group?.participant_count
  }

  set participant_count(count: number | undefined) {
    if (this.group) this.group.participant_count = count
  }

  get remote_extension(): string | undefined {
    return this.group ? undefined : surroundings.contactById(this.remote ?? '')?.extension
  }

  get remote_name(): string | undefined {
    return this.group ? undefined : surroundings.contactById(this.remote ?? '')?.name
  }

  /** Changed through the action `chat/updateDraftMessage`. */
  get draft_message(): MessageDraft {
    return drafts.chat.get(this.id) ?? new MessageDraft()
  }

  /** Changed through the action `chat/updateMessageMentions`. */
  get mentions(): MentionPosition[] {
    return drafts.chatMentions.get(this.id) ?? []
  }

  setTimestamp(milliseconds: number): void {
    this.timestamp = milliseconds
  }
}

/** Brings a pin into one form: in the server's the message lies inside, in the stored one it doesn't. */
export function readPin(pin: PinnedMessage | PinRecord): PinnedMessage {
  const timestamp = BigInt(pin.timestamp)
  if (!('message' in pin)) return { ...pin, timestamp }
  return { ...pin.message, user_id: pin.user_id, timestamp, pin_timestamp: String(timestamp) }
}
