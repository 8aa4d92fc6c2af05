// How the softphone takes a call that asks to be answered by itself. Whoever calls can ask for that, so it is the PBX's
// record that decides: a stranger must not open the microphone.
import { until } from '@vueuse/core'
import { isExternalNumber } from '#ui/calls/engine/callmanager/callerNames.ts'
import type { Call } from '#ui/calls/engine/records/call.ts'
import { isSipSessionCounterpart } from '#ui/calls/engine/records/callSession.ts'
import type { SipSession } from '#ui/calls/engine/softphone/sipSession.ts'
import { CallState } from '#ui/session/calls.wire.ts'
import { store } from '#ui/state/store.ts'

/** Whether a call is answered at once, after a tone that warns the user, or by the user like any other call. */
export type Answer = 'silent' | 'announced' | 'manual'

/** How long a call waits for its record, which comes over another connection and may be later than the INVITE. */
const RECORD_MS = 2000

function answerTo({ incoming, state, agent, connectedNum, isFromOutside }: Call): Answer {
  // This is the user's own call: the PBX places it for them, or they have moved it here from another phone.
  if (incoming === 0 || state === CallState.CONNECTED) return 'silent'
  const isColleague = !isFromOutside && !isExternalNumber(connectedNum)
  return agent?.queue || isColleague ? 'announced' : 'manual'
}

const recordOf = (sip: SipSession): Call | undefined =>
  store.state.callmanager.callSessions.find((held) => isSipSessionCounterpart(held, sip))?.call

/** To be called before the INVITE is joined with its call: that sets the call to ringing, even one that was moved here. */
export async function chooseAnswer(sip: SipSession): Promise<Answer> {
  if (!recordOf(sip)) await until(() => recordOf(sip)).toBeTruthy({ timeout: RECORD_MS })
  const record = recordOf(sip)
  return record ? answerTo(record) : 'manual'
}
