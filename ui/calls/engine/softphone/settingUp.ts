// The softphone sets up one call at a time: until that is answered, it neither answers, resumes nor places another.
import { t } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { Device } from '#ui/session/calls.wire.ts'
import { getEmergencyNumbers } from '#ui/state/emergencyNumbers.ts'
import { store } from '#ui/state/store.ts'

export const isSettingUp = (): boolean =>
  store.getters['callmanager/getInvitingState'] || store.getters['callmanager/getConnectingState']

/** What the user is told while a call is being set up; empty when none is. */
export const whyToWait = (): string => (isSettingUp() ? t('call.another-call-is-set-up') : '')

/**
 * Returns whether the user has to wait, and tells them so: keys, headsets and most places that call somebody have no button
 * that could be greyed.
 */
export function mustWait(): boolean {
  const reason = whyToWait()
  if (reason) toast.info(reason)
  return !!reason
}

/** What the user is told about a number that has to wait; empty when another phone dials it, or when it is a call for help. */
export function whyNotToDial(number: string): string {
  const { defaultDevice, callbackNumber } = store.state
  const isBySoftphone = defaultDevice === Device.DEVICE_SOFTPHONE && !callbackNumber
  return isBySoftphone && !getEmergencyNumbers().includes(number) ? whyToWait() : ''
}
