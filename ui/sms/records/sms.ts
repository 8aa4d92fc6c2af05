// The records of text messages: what the local store keeps, and what is made of any record that comes in.
import type { FileRecord } from '#ui/files/records/fileRecord.ts'
import { hasTexts } from '#ui/foundation/checks.ts'
import { serverNow } from '#ui/foundation/time/serverNow.ts'
import { normalizeContactInfoList } from '#ui/sms/records/contactInfo.ts'
import { SMSMessageType, type SmsContactInfoEntry, type SMSMessageStatus } from '#ui/sms/sms.wire.ts'

/** How many older messages are read at once. */
export const SMS_FETCH_MORE_MESSAGES_LIMIT = 30

/** The sending number of a conversation for which the server could name none. */
export const SMS_UNKNOWN_DID = '__unknown__'

export interface SMSMessage {
  uid: string
  session_id: string
  /** Nanoseconds since 1970. */
  timestamp: bigint
  /** Null while the send request is unanswered. */
  status: SMSMessageStatus | null
  type: SMSMessageType
  message: string
  files: FileRecord[]
  deleted: boolean
  inbound: boolean
  from_number: string
  to_number: string
  /** Who has sent the message, since several users may share a number. */
  sender_user_id: string
}

export interface SMSConversation {
  id: string
  remote_number: string
  last_message_uid: string
  last_message: SMSMessage | null
  unread: number
  deleted: boolean
  /** The user's number; empty while it isn't known. */
  local_number: string
  /** Whether the user still has that number. */
  is_active: boolean
  contact_info: SmsContactInfoEntry[]
  /** The colleague whom the user meant with the number. Only this client knows it. */
  selected_internal_contact_id: string | null
  /** When it was last opened without messages, in milliseconds. */
  timestamp: number | null
}

/** A message's fields as they come from the server, the local store or a composer. */
export type MessageFields = Partial<Omit<SMSMessage, 'timestamp'>> &
  Pick<SMSMessage, 'uid' | 'session_id'> & { timestamp?: bigint | string | number; message_type?: string }

export type StoredSmsMessage = MessageFields & { timestamp: bigint }

/** A conversation as it is stored. Fields that aren't named here are stored and come back, too. */
export type StoredSmsConversation = Partial<Omit<SMSConversation, 'last_message'>> & {
  id: string
  last_message?: MessageFields | null
}

export const toMilliseconds = (timestamp: bigint): number => Number(timestamp / 1_000_000n)

/** Gives a file a type, since some servers tell only its id and name. */
const withKind = (file: FileRecord): FileRecord =>
  typeof file.type === 'string' ? file : { ...file, type: '' }

export function readMessage(record: MessageFields): SMSMessage {
  const isMms = (record.message_type ?? record.type) === SMSMessageType.MMS
  return {
    uid: record.uid,
    session_id: record.session_id,
    timestamp: BigInt(record.timestamp ?? 0) || BigInt(serverNow()) * 1_000_000n,
    status: record.status ?? null,
    type: isMms ? SMSMessageType.MMS : SMSMessageType.SMS,
    message: record.message ?? '',
    files: (record.files ?? []).filter((file) => hasTexts(file, 'name')).map(withKind),
    deleted: record.deleted === true,
    inbound: record.inbound === true || Boolean(record.from_number),
    from_number: record.from_number ?? '',
    to_number: record.to_number ?? '',
    sender_user_id: record.sender_user_id ?? '',
  }
}

export function readConversation(record: StoredSmsConversation): SMSConversation {
  return {
    id: record.id,
    remote_number: record.remote_number ?? '',
    last_message_uid: record.last_message_uid ?? '',
    last_message: record.last_message ? readMessage(record.last_message) : null,
    unread: record.unread ?? 0,
    deleted: record.deleted === true,
    local_number: record.local_number ?? '',
    is_active: record.is_active !== false,
    contact_info: normalizeContactInfoList(record.contact_info),
    selected_internal_contact_id: record.selected_internal_contact_id ?? null,
    timestamp: null,
  }
}

export const isUnknownDid = (number: string): boolean => !number || number === SMS_UNKNOWN_DID

export const oldestFirst = (a: SMSMessage, b: SMSMessage): number => Number(a.timestamp - b.timestamp)
