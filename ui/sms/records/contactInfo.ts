// A conversation's links to the contact book and to CRMs.
import { isRecord } from '#ui/foundation/checks.ts'
import { SMS_MULTIPLE_MATCH_OBJECT_ID, SmsContactSource, type SmsContactInfoEntry } from '#ui/sms/sms.wire.ts'

/**
 * Gives null for anything but a string, so each field picks its own fallback: a `name` of 7
 * becomes '', while an `object_id` of 7 stays null and `linkedEntries` then leaves the entry out.
 */
const textOf = (value: unknown) => (typeof value === 'string' ? value : null)

function normalizeContactInfo(entry: unknown): SmsContactInfoEntry | null {
  if (!isRecord(entry)) return null
  const { source } = entry
  // An unknown source costs the whole entry, whereas a malformed field is only replaced.
  if (source !== SmsContactSource.PLM && source !== SmsContactSource.CRM) return null
  return {
    source,
    provider_id: textOf(entry.provider_id) ?? '',
    object_type: textOf(entry.object_type),
    object_id: textOf(entry.object_id),
    name: textOf(entry.name) ?? '',
    company: textOf(entry.company) ?? '',
  }
}

/**
 * A rejected entry becomes an empty list, which `flatMap` dissolves: of [valid, 'x', valid] two
 * remain, in their order. Anything but an array gives an empty list.
 */
export const normalizeContactInfoList = (raw: unknown): SmsContactInfoEntry[] =>
  Array.isArray(raw) ? raw.flatMap((entry) => normalizeContactInfo(entry) ?? []) : []

export const isMultiplePlmContactsMatch = ({ source, object_id }: SmsContactInfoEntry): boolean =>
  source === SmsContactSource.PLM && object_id === SMS_MULTIPLE_MATCH_OBJECT_ID

/**
 * The type records what the filter below has checked, so users of these entries needn't test
 * `object_id` for null.
 */
export type LinkedEntry = SmsContactInfoEntry & { object_id: string }

/** The entries that each stand for one record, of the given source or of any. */
export const linkedEntries = (entries: SmsContactInfoEntry[], source?: SmsContactSource): LinkedEntry[] =>
  entries.filter(
    (entry): entry is LinkedEntry =>
      Boolean(entry.object_id) &&
      entry.object_id !== SMS_MULTIPLE_MATCH_OBJECT_ID &&
      (!source || entry.source === source),
  )
