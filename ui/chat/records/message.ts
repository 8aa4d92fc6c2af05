// The chat message as the engine, the local store and the views hold it.
import { isRecord } from '#ui/foundation/checks.ts'
import { logger } from '#ui/foundation/logger.ts'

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

/** How long a message may wait for the chat server before it counts as failed, in milliseconds. */
export const MSG_TIMEOUT = 30_000

/** A 64-bit count of nanoseconds in any of the forms in which it travels. */
export type Timestamp = bigint | number | string

/** Who wrote a message, what it says and how far it got. Events carry the fields of their kind instead. */
export interface MessageBody {
  from?: string
  status?: string
  /** A file or voice message holds the record of its file. */
  content?: unknown
  deleted?: boolean | number
  event?: string
  participant?: string
  [field: string]: unknown
}

export interface ReactionInfo {
  reaction_type?: number
  my_reaction_type?: number
  reaction_count?: number
}

export class MessageReaction {
  reaction_type: number
  my_reaction_type: number
  reaction_count: number

  constructor(info: ReactionInfo = {}) {
    this.reaction_type = info.reaction_type ?? 0
    this.my_reaction_type = info.my_reaction_type ?? 0
    this.reaction_count = info.reaction_count ?? 0
  }
}

/** What a message is built from. */
export interface MessageRecord {
  id: string
  session_id: string
  type: string
  /** The chat server's second type of a voice or mention message. */
  subtype?: string
  body: MessageBody
  timestamp: Timestamp
  reaction_info?: ReactionInfo
  /** The message that this one answers. */
  reply_msg_id?: string
  thread_id?: string
  thread_root?: boolean
  cache_ignore?: boolean
  edited?: boolean
  edited_timestamp?: Timestamp | null
}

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
  cache_ignore: boolean
  edited: boolean
  edited_timestamp: Timestamp | null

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
    const isFile = this.type === MessageType.FILE
    if ((isFile || this.type === MessageType.VOICE) && !this.body.deleted)
      this.body.content = decodeFile(this.body.content)
    if (!this.body.status && !isFile && !this.body.deleted && !this.failed(Date.now()))
      setTimeout(() => this.failed(Date.now()), MSG_TIMEOUT)
  }

  /** Gives up on a message that the server hasn't acknowledged in time. */
  failed(now: number): boolean {
    const age = now - Number(this.timestamp / 1_000_000n)
    if (this.body.status || age + 100 <= MSG_TIMEOUT) return false
    this.body.status = MessageStatus.FAILED
    return true
  }
}

/** Every message that is read from the local store. */
export class MessageReplyPayload extends Message {
  reply_msg_id: string
  payload: unknown

  constructor(record: MessageRecord & { payload: unknown }) {
    super(record)
    this.reply_msg_id = record.reply_msg_id ?? ''
    this.payload = record.payload
  }
}

/** File content travels as JSON text. */
function decodeFile(content: unknown): unknown {
  if (isRecord(content) && Object.keys(content).length > 0) return content
  if (typeof content !== 'string' || content === '') return 'invalid'
  try {
    return JSON.parse(content)
  } catch (error) {
    logger.chat.error('Failed to parse file content', { error: String(error) })
    return 'invalid'
  }
}
