// Reads who is dropped on a form. Any program can be the source of a drop, so only a colleague's extension or a valid
// e-mail address is taken.
import { parseRecord } from '#ui/foundation/checks.ts'
import { validateEmail } from '#ui/foundation/texts/validation.ts'
import type { MeetingParticipantRecord } from '#ui/meetings/meetings.wire.ts'
import { regular } from '#ui/meetings/records/scheduleForm.ts'
import { store } from '#ui/state/store.ts'

export function droppedParticipant({
  dataTransfer,
}: Pick<DragEvent, 'dataTransfer'>): MeetingParticipantRecord | undefined {
  const { extension, email } = parseRecord(dataTransfer?.getData('text') ?? '') ?? {}
  if (typeof extension === 'string' && extension)
    return store.state.contacts?.getByExtension(extension) ? regular({ extension }) : undefined
  return typeof email === 'string' && validateEmail(email) ? regular({ email }) : undefined
}
