// Saves the notes on calls, which the PBX keeps.
import { drafts } from '#ui/foundation/drafts.ts'
import { onEnd } from '#ui/foundation/endings.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { currentLink } from '#ui/session/link/link.ts'
import { updateCallNotes } from '#ui/session/requests/callRequests.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'

/** The PBX answers in their order, without saying which call it means. */
const unanswered: ((isSaved: boolean) => void)[] = []

emitter.on('got-call-notes-update-response', (result) => unanswered.shift()?.(result === 1))
onEnd('link', () => {
  for (const answer of unanswered.splice(0)) answer(false)
})

export async function saveCallNotes(callId: string, notes: string): Promise<boolean> {
  const answer = Promise.withResolvers<boolean>()
  if (currentLink()) unanswered.push(answer.resolve)
  else answer.resolve(false)
  updateCallNotes(callId, notes)
  const isSaved = await answer.promise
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
