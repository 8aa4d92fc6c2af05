// Who has the microphone and the speakers: the softphone's call that is talked on, else a voice message that is being
// recorded, else the meeting. Calls on the user's other phones need neither, but whoever speaks there isn't to be heard here.
// The browser's tabs share one microphone, so each knows what the user does in the others.
import { nextTick, reactive, shallowRef, watch } from 'vue'
import type { CallManagerState } from '#ui/calls/engine/callmanager/state.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { followOtherTabs, tellOtherTabs } from '#ui/foundation/system/otherTabs.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { useOngoingMeetingStore } from '#ui/meetings/engine/session/ongoingStore.ts'
import { useOwnSideStore } from '#ui/meetings/engine/session/ownSideStore.ts'
import { engine } from '#ui/state/engines/engines.ts'
import { pinia } from '#ui/state/pinia.ts'
import { store } from '#ui/state/store.ts'

/** Stops the voice message that is being recorded, and keeps it. */
const stopDictation = shallowRef<() => void>()

/** In this tab. A guest's page knows no calls. */
const here = {
  phone: () => (store.getters['callmanager/isSoftphoneInUse'] as boolean | undefined) ?? false,
  'other-phone': () => (store.getters['callmanager/isOtherPhoneInUse'] as boolean | undefined) ?? false,
  dictation: () => stopDictation.value !== undefined,
  'open-meeting': () => useOwnSideStore(pinia).microphoneEnabled,
}
type Speaking = keyof typeof here
const elsewhere = reactive<Record<Speaking, boolean>>({
  phone: false,
  'other-phone': false,
  dictation: false,
  'open-meeting': false,
})

export const isOnThePhone = () => here.phone() || elsewhere.phone

/** Perhaps on hold: nobody can tell here. */
export const isOnAnotherPhone = () => here['other-phone']() || elsewhere['other-phone']

/** The meeting has neither microphone nor speakers. */
export const isSoundTaken = (): boolean => isOnThePhone() || here.dictation() || elsewhere.dictation

export const endDictation = (): void => stopDictation.value?.()

/**
 * What is dictated to one person is for nobody else. The answer gives the sound back.
 * @param stop is called as soon as somebody else is to hear the user
 */
export function startDictation(stop: () => void): () => void {
  endDictation()
  stopDictation.value = stop
  return () => {
    if (stopDictation.value === stop) stopDictation.value = undefined
  }
}

/** The user has answered on another phone. In the meeting they can speak again when they say so: they may hold the call there. */
export function answerElsewhere(): void {
  endDictation()
  engine('meetingSession').yieldSound(true)
}

/** Whoever hears this desk, or is heard there, by something that is new with each. */
function listeners(): unknown[] {
  const { callSessions = [] } = (store.state.callmanager as CallManagerState | undefined) ?? {}
  const calls = callSessions.filter(({ incall, softphone_options: { softphone, onHold } }) =>
    softphone ? !onHold : incall,
  )
  return [
    ...calls.map(({ id }) => id),
    ...calls.map(({ id, softphone_options: { micMuted } }) => !micMuted && `${id} unmuted`),
    stopDictation.value,
    useOngoingMeetingStore(pinia).isInMeeting && 'meeting',
    here['open-meeting']() && 'open meeting',
    ...Object.entries(elsewhere).map(([speaking, isSo]) => isSo && speaking),
  ].filter(Boolean)
}

/** For a recording that plays: without a headset, whoever comes into the line would hear another customer. */
export function onNewListener(stop: () => void): void {
  watch(listeners, (all, before) => all.some((one) => !before.includes(one)) && stop())
}

async function giveBack(): Promise<void> {
  // From one call to another there is a moment without any.
  await nextTick()
  if (!isSoundTaken()) engine('meetingSession').yieldSound(false)
}

/** Once the store has the calls. */
export function watchSoundOwner(): void {
  watch(isOnThePhone, (isCall) => isCall && endDictation(), { flush: 'sync' })
  watch(isOnAnotherPhone, (isCall) => isCall || void giveBack())
  watch(
    isSoundTaken,
    (isTaken) => {
      // At once: the microphone opens next.
      if (isTaken) engine('meetingSession').yieldSound(true)
      else void giveBack()
    },
    { flush: 'sync' },
  )
  watchOtherTabs()
}

function watchOtherTabs(): void {
  for (const speaking of Object.keys(here) as Speaking[]) {
    // Without a link nobody tells this tab that a call on another phone is over.
    const isKnown = () => speaking !== 'other-phone' || !store.state.socket.userLoggedOut
    tellOtherTabs(speaking, () => here[speaking]() && isKnown())
    followOtherTabs(speaking, (isSo) => (elsewhere[speaking] = isSo))
  }
  watch(
    () => elsewhere['other-phone'],
    (isCall) => isCall && answerElsewhere(),
  )
  watch(
    () => elsewhere['open-meeting'],
    (isOpen) => isOpen && endDictation(),
  )
  // Nothing in this tab shows why the meeting is silent.
  watch(
    () => elsewhere.phone && engine('meetingSession').isInMeeting,
    (isSilent) => {
      if (isSilent) toast.info(t('meeting.microphone-in-call'), { id: 'call-elsewhere', timeout: Infinity })
      else toast.dismiss('call-elsewhere')
    },
  )
}
