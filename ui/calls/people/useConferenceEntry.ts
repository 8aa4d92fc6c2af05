// Starts or joins the conference that is chosen in a list, once, with the people who are picked for it. Each of them stays
// picked until the PBX calls them, so that nobody is lost when the link is dead.
import { refAutoReset } from '@vueuse/core'
import { computed, watch } from 'vue'
import type { Conference } from '#ui/calls/engine/records/conference.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'
import { store } from '#ui/state/store.ts'

/** A start that has brought no call by then has failed, and may be tried again. */
const START_TIMEOUT_MS = 15_000

export function useConferenceEntry(selected: () => Conference | null) {
  const conferenceCallSession = computed(() => {
    const { number, uid } = selected() ?? {}
    return store.state.callmanager.callSessions.find(
      ({ call, confid }) => (!!number && call.connectedNum === number) || (!!uid && confid === uid),
    )
  })
  const isInCall = computed(() => conferenceCallSession.value?.wrapup === false)

  const isAsked = refAutoReset(false, START_TIMEOUT_MS)
  watch(conferenceCallSession, () => (isAsked.value = false))
  const isJoining = computed(() => isAsked.value || isInCall.value)

  const alreadyJoined = computed(
    () =>
      isInCall.value &&
      !!selected()?.participants.some(({ cid }) => cid === store.state.currentUser.extension),
  )

  function enter(): void {
    const conference = selected()
    if (!conference || isJoining.value) return
    isAsked.value = true
    const { number, uid, dynamic_conf } = conference
    const people = store.state.conferencing.selectedCreatingConferenceParticipants
    if (uid && dynamic_conf === 1) emitter.emit('conf-dyn-join', { uid }, people)
    else if (number) emitter.emit('conf-start', conference, people)
    else emitter.emit('conf-dyn-start', people)
  }

  return { isJoining, alreadyJoined, enter }
}
