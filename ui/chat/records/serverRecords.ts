// Checks the records of the chat server where they enter. One that is broken is left out, and harms nothing else.
import type { MessageRecord, ServerSession, ServerThread, Timestamp } from '#ui/chat/chat.wire.ts'
import { hasTexts, isRecord } from '#ui/foundation/checks.ts'

export const isTimestamp = (value: unknown): value is Timestamp =>
  typeof value === 'bigint' || Number.isInteger(value) || (typeof value === 'string' && /^\d+$/.test(value))

export const isText = (value: unknown): value is string => typeof value === 'string'

export const isMessageRecord = (value: unknown): value is MessageRecord =>
  hasTexts(value, 'id', 'session_id', 'type') &&
  isRecord(value.body) &&
  isTimestamp(value.timestamp) &&
  isTimestamp(value.edited_timestamp ?? 0)

export const isThreadRecord = (value: unknown): value is ServerThread => hasTexts(value, 'id', 'session_id')

export function isSessionRecord(value: unknown): value is ServerSession {
  if (!hasTexts(value, 'id', 'type') || !isTimestamp(value.pinned_timestamp ?? 0)) return false
  const { message, pinned_message: pin } = value
  const isPinSound = !pin || (isRecord(pin) && isMessageRecord(pin.message) && isTimestamp(pin.timestamp))
  return isPinSound && (!message || isMessageRecord(message))
}

/** The sound entries of what should be a list. */
export const listOf = <Entry>(value: unknown, isSound: (entry: unknown) => entry is Entry): Entry[] =>
  Array.isArray(value) ? value.filter(isSound) : []
