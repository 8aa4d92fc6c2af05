// Records that were being filled in beside a call when it ended. Their panel goes with the call, so a dialog shows them again.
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

/** @param callId in the call records */
export function keepUnfinishedRecords(callId: string): void {
  for (const [key, draft] of drafts.crm) {
    const { channel, conversationId } = draft.place
    if (channel !== OmniChannel.VOICE || conversationId !== callId) continue
    if (isBegun(draft)) draft.isLeft = true
    else drafts.crm.delete(key)
  }
}
