// The chat message as the engine, the local store and the views hold it. `MessageFactory` makes them.
import { reactive } from 'vue'
import type { MessageBody, MessageRecord, Timestamp } from '#ui/chat/chat.wire.ts'
import { eventNotificationText, eventText } from '#ui/chat/records/eventTexts.ts'
import { MessageReaction, type MessageInfo } from '#ui/chat/records/reactions.ts'
import { surroundings, type ChatUser } from '#ui/chat/records/surroundings.ts'
import { decodeFile, type FileRecord } from '#ui/files/records/fileRecord.ts'
import { hasTexts, isRecord } from '#ui/foundation/checks.ts'
import { serverNow } from '#ui/foundation/time/serverNow.ts'

export type { MessageBody, MessageRecord, Timestamp }

export const MessageType = {
  TEXT: 'text',
  FILE: 'file',
  EVENT: 'event',
  VOICE: 'voice',
  MENTION: 'mention',
} as const

export const MessageStatus = {
  /** The chat server hasn't acknowledged the message yet. */
  SENDING: '',
  SENT: 'sent',
  DELIVERED: 'delivered',
  SEEN: 'seen',
  FAILED: 'failed',
} as const
export type MessageStatus = (typeof MessageStatus)[keyof typeof MessageStatus]

/** The order in which a message takes its statuses. One that has failed may still turn out to have arrived. */
const STATUS_ORDER: readonly string[] = ['', 'failed', 'sent', 'delivered', 'seen'] satisfies MessageStatus[]

/** The statuses that may change to this one: receipts can overtake each other, and none takes a message back. */
export const statusesBefore = (status: string): string[] =>
  STATUS_ORDER.slice(0, Math.max(0, STATUS_ORDER.indexOf(status)))

/** How long a message may wait for the chat server before it counts as failed, in milliseconds. */
export const MSG_TIMEOUT = 30_000

const NANOSECONDS_PER_MILLISECOND = 1_000_000n

export const toTimestamp = (milliseconds: number): bigint =>
  BigInt(milliseconds) * NANOSECONDS_PER_MILLISECOND
export const nowTimestamp = (): bigint => toTimestamp(serverNow())
export const toMilliseconds = (time: Timestamp): number => Number(BigInt(time) / NANOSECONDS_PER_MILLISECOND)

export class Message {
  id: string
  session_id: string
  type: string
  body: MessageBody
  timestamp: bigint
  reaction_info: MessageReaction
  /** The thread that the message replies in; empty for a message of the session's main list. */
  thread_id: string
  thread_root: boolean
  /** The message only stands for a thread without replies, or for a root that is gone. */
  cache_ignore: boolean
  edited: boolean
  edited_timestamp: Timestamp | null
  /** The message that this one answers. */
  declare reply_msg_id?: string
  /** Outgoing: the `user_ids` that it mentions. Incoming: whether the user is `mentioned`. */
  declare payload?: unknown
  /** A view has just added the message, and moves it in. */
  declare animate?: boolean

  constructor(record: MessageRecord) {
    this.id = record.id
    this.session_id = record.session_id
    this.type = record.type
    this.body = record.body
    this.timestamp = BigInt(record.timestamp)
    this.reaction_info = new MessageReaction(record.reaction_info)
    this.thread_id = record.thread_id ?? ''
    this.thread_root = record.thread_root ?? false
    this.cache_ignore = record.cache_ignore ?? false
    this.edited_timestamp = record.edited_timestamp ?? null
    this.edited = (record.edited ?? false) || BigInt(this.edited_timestamp ?? 0) !== 0n
    if ((this.isFileType || this.isVoiceType) && !this.deleted)
      this.body.content = decodeFile(this.body.content)
    if (this.isTimed && !this.failed(serverNow())) this.restartTimer()
  }

  /** Gives up on a message that the server hasn't acknowledged in time. */
  failed(now: number): boolean {
    if (this.body.status || now - toMilliseconds(this.timestamp) + 100 <= MSG_TIMEOUT) return false
    // The timer holds the bare message; views watch its proxy.
    reactive(this.body).status = MessageStatus.FAILED
    return true
  }

  /** Gives the server its full time for an answer, for a message that leaves only now. */
  restartTimer(): void {
    if (this.isTimed) setTimeout(() => this.failed(serverNow()), MSG_TIMEOUT)
  }

  /** A plain message that shares this one's body: content that is set on one shows on both. */
  clone(): Message {
    const { id, session_id, type, body, timestamp, reaction_info, thread_id, thread_root } = this
    return new Message({ id, session_id, type, body, timestamp, reaction_info, thread_id, thread_root })
  }

  /**
   * Whether the message fails when the server doesn't answer in time. An upload may take longer, and says by itself
   * when it fails.
   */
  get isTimed(): boolean {
    const isUploading = this.isVoiceType && isRecord(this.content) && this.content.content instanceof Blob
    return !this.body.status && !this.deleted && !this.isFileType && !isUploading
  }

  get isTextType(): boolean {
    return this.type === MessageType.TEXT
  }

  get isFileType(): boolean {
    return this.type === MessageType.FILE
  }

  get isEventType(): boolean {
    return this.type === MessageType.EVENT
  }

  get isVoiceType(): boolean {
    return this.type === MessageType.VOICE
  }

  get isMentionType(): boolean {
    return this.type === MessageType.MENTION
  }

  get isThreadParent(): boolean {
    return this.thread_root
  }

  get isFileUploaded(): boolean {
    const { content } = this.body
    return !isRecord(content) || !('content' in content || 'uploading' in content)
  }

  get date(): Date {
    return new Date(toMilliseconds(this.timestamp))
  }

  /** The text, the file's record, or the sentence of an event. `text` and `file` give the same by kind. */
  get content(): unknown {
    if (this.isEventType) return this.eventMsg
    return Object.values<string>(MessageType).includes(this.type) ? this.body.content : undefined
  }

  set content(content: unknown) {
    this.body.content = content
  }

  /** The message's text; empty for a file or voice message. */
  get text(): string {
    const { content } = this
    return typeof content === 'string' && !this.isFileType && !this.isVoiceType ? content : ''
  }

  /** The file's record; undefined for other kinds, and where the record is broken. */
  get file(): FileRecord | undefined {
    const { content } = this.body
    return hasTexts(content, 'name') ? (content as FileRecord & typeof content) : undefined
  }

  get eventMsg(): string {
    return eventText(this.body)
  }

  get eventNotif(): string {
    return eventNotificationText(this.body, this.groupName)
  }

  get groupName(): string | undefined {
    return surroundings.sessionById(this.session_id)?.name
  }

  get groupAdmin(): ChatUser | undefined {
    return surroundings.userById(surroundings.sessionById(this.session_id)?.group?.admin ?? '')
  }

  /** The author's user id. */
  get from(): string {
    return this.body.from ?? ''
  }

  set from(userId: string) {
    this.body.from = userId
  }

  get status(): string {
    return this.body.status ?? MessageStatus.SENDING
  }

  set status(status: string) {
    this.body.status = status
  }

  get deleted(): boolean {
    return Boolean(this.body.deleted)
  }

  set deleted(deleted: boolean) {
    this.body.deleted = deleted
  }

  get event(): string | undefined {
    return this.body.event
  }

  get admin(): string | undefined {
    return this.body.admin
  }

  get name(): string | undefined {
    return this.body.name
  }

  get participant_count(): number | undefined {
    return this.body.participant_count
  }

  get messageInfo(): MessageInfo | undefined {
    return this.body.messageInfo as MessageInfo | undefined
  }

  set messageInfo(info: MessageInfo | undefined) {
    this.body.messageInfo = info
  }

  get is_edited(): boolean {
    return this.edited
  }

  set is_edited(edited: boolean) {
    this.edited = edited
  }

  get editedTimestamp(): Timestamp | null {
    return this.edited_timestamp
  }

  set editedTimestamp(timestamp: Timestamp | null) {
    this.edited_timestamp = timestamp
  }

  /** Takes the status unless the message has got further already. */
  advanceStatus(status: string): void {
    if (statusesBefore(status).includes(this.status)) this.status = status
  }

  /** Leaves of the message only that it was deleted. */
  markDeleted(): void {
    this.deleted = true
    this.content = ''
    this.edited = false
    this.edited_timestamp = null
  }
}

export class MessageReply extends Message {
  override reply_msg_id: string

  constructor(record: MessageRecord) {
    super(record)
    this.reply_msg_id = record.reply_msg_id ?? ''
  }
}

export class MessagePayload extends Message {
  constructor(record: MessageRecord) {
    super(record)
    this.payload = record.payload
  }
}

/** A reply with a payload. Every message that is read from the local store has this class, too. */
export class MessageReplyPayload extends MessageReply {
  constructor(record: MessageRecord) {
    super(record)
    this.payload = record.payload
  }
}
