// What the buttons of a headset do.
import type { CallSession } from '#ui/calls/engine/records/callSession.ts'
import { softphone } from '#ui/calls/engine/softphone/softphone.ts'
import { engine } from '#ui/state/engines/engines.ts'
import { store } from '#ui/state/store.ts'

/** What the headset's library tells of a pressed button. */
export interface ButtonPress {
  conversationId?: string
  holdRequested?: boolean
  isMuted?: boolean
}

type Button = (press: ButtonPress, session: CallSession | undefined) => void

function hold({ holdRequested }: ButtonPress, session: CallSession | undefined): void {
  if (!session?.incall) return
  if (!holdRequested) {
    if (session.softphone_options.onHold) softphone.unholdSIP(session)
    return
  }
  softphone.holdSIP(session)
  if (session.call.isConferenceCall) softphone.muteMicSIP(session)
}

/** Mutes or unmutes all calls, since the headset has one microphone for them. */
function mute({ isMuted }: ButtonPress): void {
  for (const session of store.state.callmanager.callSessions)
    if (isMuted) softphone.muteMicSIP(session)
    else softphone.unmuteMicSIP(session)
}

const answer: Button = (_, session) => {
  if (session?.ringing) engine('callManager').answerCallSession(session)
}

/** Hangs up as the screen's button does, which first takes an attended transfer back. */
const hangUp: Button = (_, session) => {
  if (!session) return
  engine('callManager').hangupCallSession(session)
  // The softphone turns a caller away at once, so that they needn't wait until the PBX has done so.
  if (session.ringing) session.sip_session?.terminate()
}

/** By the names of the library's events. */
export const headsetButtons: Readonly<Partial<Record<string, Button>>> = {
  deviceHoldStatusChanged: hold,
  deviceMuteStatusChanged: mute,
  deviceAnsweredCall: answer,
  deviceRejectedCall: hangUp,
  deviceEndedCall: hangUp,
}
