// The subject that the PBX keeps for a call. A change shows at once, and is taken back when the PBX refuses it.
import { onScopeDispose, ref, watch } from 'vue'
import type { CallSession } from '#ui/calls/engine/records/callSession.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { getCallMetaData, updateCallSubject } from '#ui/session/requests/callRequests.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'

export function useCallSubject(session: () => CallSession) {
  const cdrUid = () => session().call.cdr_uid
  const callSubject = ref('')
  /** What the PBX has, and the changes that it hasn't answered yet, oldest first. */
  let stored = ''
  const unanswered: string[] = []
  const show = () => (callSubject.value = unanswered.at(-1) ?? stored)

  watch(cdrUid, (uid) => uid && getCallMetaData(uid), { immediate: true })

  onScopeDispose(
    emitter.on('got-call-metadata', ({ actionid, metadata }) => {
      if (actionid !== cdrUid()) return
      stored = metadata.subject ?? ''
      show()
    }),
  )
  onScopeDispose(
    emitter.on('got-call-subject-update-response', (result) => {
      const answered = unanswered.shift()
      if (answered === undefined) return
      if (result === 1) {
        stored = answered
        toast.success(t('call.call-subject-updated-successfully'))
      } else toast.error(t('call.call-subject-update-error'))
      show()
    }),
  )

  function updateSubject(subject: string): void {
    if (!cdrUid()) toast.error(t('call.no-active-call'))
    else if (subject !== callSubject.value) {
      unanswered.push(subject)
      updateCallSubject(cdrUid(), subject)
      show()
    }
  }

  return { callSubject, updateSubject }
}
