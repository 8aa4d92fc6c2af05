// What the SMS server keeps, and how it looks on the wire.
import type {
  SMSActivationStatus,
  SmsContactInfoEntry,
  SmsFeatureFlags,
  WireConversation,
  WireMessage,
} from '#ui/sms/sms.wire.ts'

/** A text message. Its times are nanoseconds since the epoch. */
export interface Text extends WireMessage {
  timestamp: bigint
  changedAt: bigint
}

/** A conversation belongs to a pair of numbers, whoever has the local one. */
export interface Conversation {
  id: string
  local: string
  remote: string
  /** Oldest first. */
  messages: Text[]
  unread: number
  deleted: boolean
  contact_info: SmsContactInfoEntry[]
  changedAt: bigint
  /** The extension of somebody who still sees it, though the number is no longer theirs. */
  formerOwner?: string
}

export interface SmsData {
  conversations: Map<string, Conversation>
  /** The last time that was given out. */
  clock: bigint
}

export interface SmsSettings {
  /** The permission of everybody who has a number. */
  permission: SMSActivationStatus
  flags: SmsFeatureFlags
  isDown: boolean
  hasFunds: boolean
  /** The number from which somebody writes, by extension, where it isn't the first of theirs. */
  defaultNumbers: Map<string, string>
}

export const noConversations = (): SmsData => ({ conversations: new Map(), clock: 0n })

export const conversationId = (local: string, remote: string): string =>
  `sms-${local}-${remote}`.replaceAll(/[^\w-]/g, '')

export function toMessage(text: Text): WireMessage {
  const { changedAt: _, ...message } = text
  return message
}

export function toConversation(conversation: Conversation): WireConversation {
  const { id, local, remote, messages, unread, deleted, contact_info } = conversation
  const last = messages.findLast((message) => !message.deleted)
  return {
    id,
    local_number: local,
    remote_number: remote,
    unread,
    deleted,
    contact_info,
    ...(last && { last_message_uid: last.uid, last_message: toMessage(last) }),
  }
}
