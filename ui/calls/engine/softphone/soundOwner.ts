// Who has the microphone and the speakers: the softphone's call that is talked on, else a voice message that is being
// recorded, else the meeting. Calls on the user's other phones need neither, but whoever speaks there isn't to be heard here.
import { nextTick, shallowRef, watch } from 'vue'
import { engine } from '#ui/state/engines/engines.ts'
import { store } from '#ui/state/store.ts'

/** Stops the voice message that is being recorded, and keeps it. */
const stopDictation = shallowRef<() => void>()

/** A guest's page knows no calls. */
export const isOnThePhone = () =>
  (store.getters['callmanager/isSoftphoneInUse'] as boolean | undefined) ?? false

/** Perhaps on hold: nobody can tell here. */
export const isOnAnotherPhone = () =>
  (store.getters['callmanager/isOtherPhoneInUse'] as boolean | undefined) ?? false

/** The meeting has neither microphone nor speakers. */
export const isSoundTaken = (): boolean => isOnThePhone() || stopDictation.value !== undefined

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
}
