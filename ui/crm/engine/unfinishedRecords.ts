// Records that are half filled in beside a conversation which ends, or goes to somebody else.
import type { DataModel } from '#ui/crm/crm.wire.ts'
import { isUntouched, setDefaultFieldValues, type RecordDraft } from '#ui/crm/records/workingCopy.ts'
import { drafts } from '#ui/foundation/drafts.ts'
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'

const valuesOf = (fields: RecordDraft['fields']) => JSON.stringify(fields?.map(({ value }) => value))

function isBegun({ edited, fields, madeFrom }: RecordDraft): boolean {
  if (!fields || !madeFrom) return false
  if (edited) return !fields.every(isUntouched)
  return valuesOf(fields) !== valuesOf(setDefaultFieldValues(JSON.parse(madeFrom) as DataModel))
}

const findBeside = (conversationId: string) =>
  [...drafts.crm].filter(([, { place }]) => place.conversationId === conversationId)

export const hasUnfinishedRecord = (conversationId: string): boolean =>
  findBeside(conversationId).some(([, draft]) => isBegun(draft))

export function forgetRecords(conversationId: string): void {
  for (const [key] of findBeside(conversationId)) drafts.crm.delete(key)
}

/** Marks the records that were begun beside a call. Its panel goes with it, so a dialog shows them again. */
export function leaveRecords(callId: string): void {
  for (const [key, draft] of findBeside(callId))
    if (isBegun(draft)) draft.isLeft = true
    else drafts.crm.delete(key)
}

/** Does the same for calls that ended while the page was loaded anew, when nobody could tell of it. */
export function leaveRecordsOfOtherCalls(listed: ReadonlySet<string>): void {
  const places = [...drafts.crm.values()].map(({ place }) => place)
  for (const { channel, conversationId } of places)
    if (channel === OmniChannel.VOICE && !listed.has(conversationId)) leaveRecords(conversationId)
}
