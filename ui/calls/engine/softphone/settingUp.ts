// The softphone sets up one call at a time: until that is answered, it neither answers, resumes nor places another.
import { t } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { Device } from '#ui/session/calls.wire.ts'
import { getEmergencyNumbers } from '#ui/state/emergencyNumbers.ts'
import { store } from '#ui/state/store.ts'

export const isSettingUp = (): boolean =>
  store.getters['callmanager/getInvitingState'] || store.getters['callmanager/getConnectingState']

/** What the user is told meanwhile; empty when nothing is in the way. */
export const whyToWait = (): string => (isSettingUp() ? t('call.another-call-is-set-up') : '')

/** Tells the user, too: keys, headsets and most places that call somebody have no button that could be greyed. */
export function mustWait(): boolean {
  const reason = whyToWait()
  if (reason) toast.info(reason)
  return !!reason
}

/** What they are told about a number that is to be dialled. Other phones take it, and a call for help goes through. */
export function whyNotToDial(number: string): string {
  const { defaultDevice, callbackNumber } = store.state
  const isBySoftphone = defaultDevice === Device.DEVICE_SOFTPHONE && !callbackNumber
  return isBySoftphone && !getEmergencyNumbers().includes(number) ? whyToWait() : ''
}
