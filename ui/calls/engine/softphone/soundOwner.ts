// Who has the microphone and the speakers: the softphone's call that is talked on, else the meeting.
import { nextTick, watch } from 'vue'
import { engine } from '#ui/state/engines/engines.ts'
import { store } from '#ui/state/store.ts'

const isOnThePhone = () => store.getters['callmanager/isSoftphoneInUse']

async function giveBack(): Promise<void> {
  // From one call to another there is a moment without any.
  await nextTick()
  if (!isOnThePhone()) engine('meetingSession').yieldSound(false)
}

/** Once the store has the calls. */
export function watchSoundOwner(): void {
  watch(
    isOnThePhone,
    (isCall) => {
      // At once: the call's own microphone opens next.
      if (isCall) engine('meetingSession').yieldSound(true)
      else void giveBack()
    },
    { flush: 'sync' },
  )
}
