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

/** Stops the voice message that is being recorded, and keeps it; undefined while none is. */
const stopDictation = shallowRef<() => void>()

/** What the user does in this tab. The page of a meeting's guest has no calls, and nothing in the store for them. */
const here = {
  phone: () => (store.getters['callmanager/isSoftphoneInUse'] as boolean | undefined) ?? false,
  'other-phone': () => (store.getters['callmanager/isOtherPhoneInUse'] as boolean | undefined) ?? false,
  dictation: () => stopDictation.value !== undefined,
  'open-meeting': () => useOwnSideStore(pinia).microphoneEnabled,
}
type Speaking = keyof typeof here
/** What the user does in the browser's other tabs. */
const elsewhere = reactive<Record<Speaking, boolean>>({
  phone: false,
  'other-phone': false,
  dictation: false,
  'open-meeting': false,
})

export const isOnThePhone = () => here.phone() || elsewhere.phone

/** Whether the user has answered a call on another phone. It may be on hold there, which nobody can tell here. */
export const isOnAnotherPhone = () => here['other-phone']() || elsewhere['other-phone']

/** Whether a call or a voice message has the sound. Meanwhile the meeting has neither microphone nor speakers. */
export const isSoundTaken = (): boolean => isOnThePhone() || here.dictation() || elsewhere.dictation

export const endDictation = (): void => stopDictation.value?.()

/**
 * Takes the sound for a voice message, which only its receiver is to hear.
 * @param stop is called as soon as somebody else is to hear the user
 * @returns gives the sound back
 */
export function startDictation(stop: () => void): () => void {
  endDictation()
  stopDictation.value = stop
  return () => {
    if (stopDictation.value === stop) stopDictation.value = undefined
  }
}

/**
 * To be called when the user has answered on another phone. The meeting is muted, but they may unmute it, since they can put
 * the call on hold there.
 */
export function answerElsewhere(): void {
  endDictation()
  engine('meetingSession').yieldSound(true)
}

/** Lists all who hear what sounds at the user's desk, or are heard there: a value for each, by which a new one shows. */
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

/**
 * Calls `stop` when somebody new hears the user's desk. It is for a recording that plays there: without a headset, the new one
 * would hear what another customer has said.
 */
export function onNewListener(stop: () => void): void {
  watch(listeners, (all, before) => all.some((one) => !before.includes(one)) && stop())
}

/**
 * Gives the meeting its sound back, muted, and tells the user, unless they are on a call. Only a call that was to move to
 * another phone and stays here needs to ask for it.
 */
export async function giveBack(): Promise<void> {
  // Between two calls there is a moment without any, in which the meeting isn't to get the sound.
  await nextTick()
  if (!isSoundTaken()) engine('meetingSession').yieldSound(false)
}

/** To be called once the store has its module for calls. */
export function watchSoundOwner(): void {
  watch(isOnThePhone, (isCall) => isCall && endDictation(), { flush: 'sync' })
  watch(isOnAnotherPhone, (isCall) => isCall || void giveBack())
  watch(
    isSoundTaken,
    (isTaken) => {
      // The meeting is muted at once, since the call's microphone opens next.
      if (isTaken) engine('meetingSession').yieldSound(true)
      else void giveBack()
    },
    { flush: 'sync' },
  )
  watchOtherTabs()
}

function watchOtherTabs(): void {
  for (const speaking of Object.keys(here) as Speaking[]) {
    // Without a link to the PBX, this tab can't know whether a call on another phone still goes on.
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
  // The call is in another tab, so nothing else here shows why the meeting is silent.
  watch(
    () => elsewhere.phone && engine('meetingSession').isInMeeting,
    (isSilent) => {
      if (isSilent) toast.info(t('meeting.microphone-in-call'), { id: 'call-elsewhere', timeout: Infinity })
      else toast.dismiss('call-elsewhere')
    },
  )
}
