// The subject that the PBX keeps for a call. A change shows at once; one that the PBX doesn't take waits in the field.
import { computed, onScopeDispose, ref, watch } from 'vue'
import { saveCallSubject } from '#ui/calls/engine/callSubject.ts'
import type { CallSession } from '#ui/calls/engine/records/callSession.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { getCallMetaData } from '#ui/session/requests/callRequests.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'
import { dispatch } from '#ui/state/store.ts'

export function useCallSubject(session: () => CallSession) {
  const cdrUid = () => session().call.cdr_uid
  /** What the PBX has, and the changes that it hasn't answered yet, oldest first. */
  const stored = ref('')
  const unanswered = ref<string[]>([])
  const callSubject = computed(() => unanswered.value.at(-1) ?? stored.value)

  watch(
    cdrUid,
    (uid) => {
      stored.value = ''
      unanswered.value = []
      if (uid) getCallMetaData(uid)
    },
    { immediate: true },
  )

  onScopeDispose(
    emitter.on('got-call-metadata', ({ actionid, metadata }) => {
      if (actionid === cdrUid()) stored.value = metadata.subject ?? ''
    }),
  )

  // What the PBX refuses comes back into the field, so the call stays until the answer is there.
  watch(
    () => session().endsWithSubject && session().subjectDraft === null && unanswered.value.length === 0,
    (isWritten) => isWritten && dispatch('callmanager/finishCall', session().call),
  )

  async function updateSubject(subject: string): Promise<void> {
    if (subject === callSubject.value) return
    const held = session()
    const { cdr_uid: uid } = held.call
    const { value: waiting } = unanswered
    waiting.push(subject)
    const isTaken = uid !== '' && (await saveCallSubject(uid, subject))
    waiting.shift()
    if (isTaken) {
      // The user may be looking at another call by now.
      if (waiting === unanswered.value) stored.value = subject
      toast.success(t('call.call-subject-updated-successfully'))
      return
    }
    toast.error(t(uid ? 'call.call-subject-update-error' : 'call.no-active-call'))
    // The user may have saved or begun another one meanwhile.
    if (waiting.length === 0 && held.subjectDraft === null) held.setSubjectDraft(subject)
  }

  return { callSubject, updateSubject }
}
