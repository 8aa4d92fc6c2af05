// Tells the user of the calls that the network has ended: they leave the screen in the middle of a sentence.
import { getCallContactName } from '#ui/calls/engine/callmanager/callerNames.ts'
import { showErrorToast } from '#ui/calls/engine/softphone/callFailures.ts'
import type { SipSession } from '#ui/calls/engine/softphone/sipSession.ts'
import { onEnd } from '#ui/foundation/endings.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { store } from '#ui/state/store.ts'

let untold: string[] = []
onEnd('user', () => (untold = []))

/** Those that only ring may still be answered on another phone, and those that were hung up are over anyway. */
export function noteCutCalls(sips: readonly SipSession[]): void {
  for (const { sip_session: sip, call, contactName } of store.state.callmanager.callSessions)
    if (sip && sips.includes(sip) && !sip.isRinging && !sip.isHungUp)
      untold.push(getCallContactName(call.uid) || contactName || t('call.unknown-caller'))
}

/** After a lost link this waits until the user is back: the notices of a session go with its screens. */
export function tellOfCutCalls(): void {
  for (const name of untold.splice(0)) showErrorToast(t('call.cut-off', { name }))
}
