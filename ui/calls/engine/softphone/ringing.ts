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

/** The user speaks now: whoever else rings is announced by the beep. */
export function ringDuring(sip: SipSession): void {
  if (othersThan(sip).ringing) soundManager.restartIncomingCallSounds(true)
}

/** The sound of another ringing call goes on, unless the user's speaking was what made it a beep. */
export function ringAfter(sip: SipSession): void {
  const { ringing, isInCall } = othersThan(sip)
  if (!ringing) soundManager.stopIncomingCallSounds()
  else if (sip.startTime) soundManager.restartIncomingCallSounds(isInCall)
  // An answer that failed has stopped it.
  else soundManager.playIncomingCallSounds(1, isInCall)
}

/** An answer that failed has stopped the sound, but the call still rings. */
export function ringAgain(sip: SipSession): void {
  soundManager.playIncomingCallSounds(1, othersThan(sip).isInCall)
}
