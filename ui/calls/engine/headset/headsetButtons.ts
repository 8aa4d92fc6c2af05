// What the buttons of a headset do. It knows a call by the other party's number.
import type { CallSession } from '#ui/calls/engine/records/callSession.ts'
import { softphone } from '#ui/calls/engine/softphone/softphone.ts'
import { expectEnd } from '#ui/kit/keys/vActsOn.ts'
import { engine } from '#ui/state/engines/engines.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'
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

function hangupCall(session: CallSession | undefined): void {
  if (!session) return
  const { id, call, sip_session, ringing } = session
  expectEnd(id)
  sip_session?.closeMicrophone()
  if (call.uid) emitter.emit('call-hangup', call.uid)
  if (!call.uid || ringing) sip_session?.terminate()
}

/** By the names of the library's events. */
export const headsetButtons: Readonly<Partial<Record<string, (press: ButtonPress) => void>>> = {
  deviceHoldStatusChanged: hold,
  deviceMuteStatusChanged: mute,
  deviceAnsweredCall: answer,
  deviceRejectedCall: (press) => hangupCall(callOf(press)),
  deviceEndedCall: (press) => hangupCall(callOf(press)),
}
