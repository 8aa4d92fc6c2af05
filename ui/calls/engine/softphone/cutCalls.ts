// Tells the user of the calls that the network has ended: they leave the screen in the middle of a sentence.
import { partyOf } from '#ui/calls/engine/callmanager/callerNames.ts'
import type { SipSession } from '#ui/calls/engine/softphone/sipSession.ts'
import { onEnd } from '#ui/foundation/endings.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { store } from '#ui/state/store.ts'

/**
 * How long a notice shows: enough for a look at the screen once nobody is to be heard. While the window is out of sight, the
 * time doesn't run.
 */
const SHOWN_MS = 10_000

/** With whom the user was cut off, and hasn't been told yet. */
let untold: string[] = []
onEnd('user', () => (untold = []))
/** The ids of the notices that were shown. */
const told: string[] = []

/**
 * Remembers with whom the user was cut off. Those that aren't answered yet may still be on another phone, and those that were
 * hung up are over anyway.
 */
export function noteCutCalls(sips: readonly SipSession[]): void {
  for (const session of store.state.callmanager.callSessions) {
    const sip = session.sip_session
    if (sip && sips.includes(sip) && !sip.isUnanswered && !sip.isHungUp) untold.push(partyOf(session))
  }
}

/** Tells the user who was cut off. After a lost link this is called once they are signed in, and can call again. */
export function tellOfCutCalls(): void {
  for (const name of untold.splice(0))
    told.push(toast.error(t('call.cut-off', { name }), { timeout: SHOWN_MS }))
}

/** Closes the notices once the user speaks to somebody again: by then they know. */
export function closeCutCallNotices(): void {
  for (const id of told.splice(0)) toast.dismiss(id)
}
