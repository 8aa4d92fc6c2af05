// Saves the notes on calls, which the PBX keeps.
import { drafts } from '#ui/foundation/drafts.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { currentLink } from '#ui/session/link/link.ts'
import { answersInOrder } from '#ui/session/requests/answersInOrder.ts'
import { updateCallNotes } from '#ui/session/requests/callRequests.ts'

const askInOrder = answersInOrder('got-call-notes-update-response')

export async function saveCallNotes(callId: string, notes: string): Promise<boolean> {
  const isSaved = await askInOrder(() => updateCallNotes(callId, notes))
  if (isSaved) toast.success(t('call.call-notes-updated-successfully'))
  else toast.error(t('call.call-notes-update-error'))
  return isSaved
}

/** The screen goes with the call, and nobody could save them any more. Without a link the call may still go on. */
export async function saveUnfinishedNotes(callId: string): Promise<void> {
  const notes = drafts.notes.get(callId)
  if (notes === undefined || !currentLink()) return
  if (await saveCallNotes(callId, notes)) drafts.notes.delete(callId)
}
