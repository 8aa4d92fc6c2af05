// Which sound goes with the calls that ring here: the ringtone, or a beep while the user is in another call.
import type { SipSession } from '#ui/calls/engine/softphone/sipSession.ts'
import { soundManager } from '#ui/calls/engine/sounds/soundManager.ts'
import { store } from '#ui/state/store.ts'

/** Calls that ring only on other phones make no sound here, so they don't count as ringing. */
function othersThan(sip: SipSession): { ringing: number; isInCall: boolean } {
  const others = store.state.callmanager.callSessions.filter(({ sip_session }) => sip_session !== sip)
  return {
    ringing: others.filter(({ sip_session }) => sip_session?.isRinging).length,
    isInCall: others.some(({ incall }) => incall),
  }
}

export function ringFor(sip: SipSession): void {
  const { ringing, isInCall } = othersThan(sip)
  soundManager.playIncomingCallSounds(ringing + 1, isInCall)
}

/** To be called when the user has begun to speak on a call. From then on the beep announces whoever else rings. */
export function ringDuring(sip: SipSession): void {
  if (othersThan(sip).ringing) soundManager.restartIncomingCallSounds(true)
}

/**
 * To be called when a call has ended. If another call rings, its sound goes on. After a call on which the user spoke it begins
 * anew, since the beep may have to become the ringtone.
 */
export function ringAfter(sip: SipSession): void {
  const { ringing, isInCall } = othersThan(sip)
  if (!ringing) soundManager.stopIncomingCallSounds()
  else if (sip.startTime) soundManager.restartIncomingCallSounds(isInCall)
  // This starts the sound only where an answer that failed has stopped it.
  else soundManager.playIncomingCallSounds(1, isInCall)
}

/** Starts the sound of a call again that still rings, after an answer that failed has stopped it. */
export function ringAgain(sip: SipSession): void {
  soundManager.playIncomingCallSounds(1, othersThan(sip).isInCall)
}
