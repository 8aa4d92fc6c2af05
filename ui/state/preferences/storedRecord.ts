// Sections of preferences that are saved as one JSON record per user.
import { parseRecord } from '#ui/foundation/checks.ts'
import { session } from '#ui/state/session/session.ts'

export type RecordKey =
  | 'preferences-audio-'
  | 'preferences-alerts-'
  | 'preferences-meeting-'
  | 'preferences-chat-'
  | 'preferences-other-'
  | 'preferences-call-popup-call-started-'
  | 'preferences-call-popup-call-answered-'
  | 'preferences-call-popup-call-finished-'

/** What the signed-in user has saved; undefined for nothing, and for a text that is no record. */
export function readRecord(key: RecordKey): Record<string, unknown> | undefined {
  return parseRecord(localStorage.getItem(key + session.currentUserId))
}

/** Without a signed-in user there is nobody to save it for. */
export function writeRecord(key: RecordKey, record: object): void {
  if (session.currentUserId) localStorage.setItem(key + session.currentUserId, JSON.stringify(record))
}

export const readBoolean = (value: unknown, missing: boolean): boolean =>
  typeof value === 'boolean' ? value : missing

/** Anything that reads as a number, held within the limits; the default otherwise. */
export function readNumber(
  value: unknown,
  { min, max, initial }: { min: number; max: number; initial: number },
) {
  const number = value === undefined || value === null || value === '' ? NaN : Number(value)
  return Number.isFinite(number) ? Math.min(max, Math.max(min, number)) : initial
}
