// What the buttons of a headset do. It knows a call by the other party's number.
import { softphone } from '#ui/calls/engine/softphone/softphone.ts'
import { engine } from '#ui/state/engines/engines.ts'
import { store } from '#ui/state/store.ts'

/** What the headset's library tells of a pressed button. */
export interface ButtonPress {
  conversationId?: string
  holdRequested?: boolean
  isMuted?: boolean
}

const calls = () => store.state.callmanager.callSessions
const callOf = ({ conversationId }: ButtonPress) => calls().find(({ number }) => number === conversationId)

function hold({ conversationId, holdRequested }: ButtonPress): void {
  for (const session of calls().filter(({ call }) => call.connectedNum === conversationId))
    if (holdRequested) {
      softphone.holdSIP(session)
      if (session.call.isConferenceCall) softphone.muteMicSIP(session)
    } else if (session.softphone_options.onHold) softphone.unholdSIP(session)
}

/** The headset has one microphone for all calls. */
function mute({ isMuted }: ButtonPress): void {
  for (const session of calls())
    if (isMuted) softphone.muteMicSIP(session)
    else softphone.unmuteMicSIP(session)
}

function answer(press: ButtonPress): void {
  const session = callOf(press)
  if (!session?.ringing || !session.sip_session) return
  softphone.answerSIP(session)
  engine('notifications').closeNotification(session.call.uid)
}

/** As the screen's button does, which first takes an attended transfer back. */
function hangUp(press: ButtonPress): void {
  const session = callOf(press)
  if (!session) return
  engine('callManager').hangupCallSession(session)
  // The caller needn't wait until the PBX has turned them away.
  if (session.ringing) session.sip_session?.terminate()
}

/** By the names of the library's events. */
export const headsetButtons: Readonly<Partial<Record<string, (press: ButtonPress) => void>>> = {
  deviceHoldStatusChanged: hold,
  deviceMuteStatusChanged: mute,
  deviceAnsweredCall: answer,
  deviceRejectedCall: hangUp,
  deviceEndedCall: hangUp,
}
