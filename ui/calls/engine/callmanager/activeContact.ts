// Which call's other party the contact tab and the CRM panel show.
import type { SessionContext } from '#ui/calls/engine/callmanager/sessionMutations.ts'
import { findCallSessionByUid, type ActiveCallContactData } from '#ui/calls/engine/callmanager/state.ts'
import type { Call } from '#ui/calls/engine/records/call.ts'
import type { CallSession } from '#ui/calls/engine/records/callSession.ts'
import { isScreenHeld } from '#ui/kit/keys/user.ts'
import { store } from '#ui/state/store.ts'

/** No other call takes the screen from a wrap-up, and none that only rings from what else the user is filling in. */
export function mayShow({ ringing }: CallSession): boolean {
  const { callmanager } = store.state
  const shown = findCallSessionByUid(callmanager, callmanager.activeCallContactData?.callId ?? '')
  return !shown?.wrapup && !(ringing && isScreenHeld())
}

export function contactDataOf({ connectedNum, connectedName, uid, crmCallId }: Call): ActiveCallContactData {
  return { extension: connectedNum, userId: connectedName, callId: uid, crmCallId }
}

export function saveActiveCallContactData(
  { state, commit }: SessionContext,
  data: ActiveCallContactData | null,
): void {
  const original = findCallSessionByUid(state, data?.callId ?? '')?.originalConnectedNum
  commit('SET_ACTIVE_CALL_CONTACT_DATA', data && original ? { ...data, extension: original } : data)
}

/** The call comes into view by itself, before whoever else rings. */
export function takeScreen(context: SessionContext, call: Call): void {
  for (const other of context.state.callSessions)
    if (other.ringing && other.call.uid !== call.uid) other.waitsForScreen = true
  saveActiveCallContactData(context, { ...contactDataOf(call), callCdrUid: call.cdr_uid })
}

/** The user speaks on that call from now on: what they see, and what their keys act on, is that one. */
export function showSpokenCall(context: SessionContext, call: Call): void {
  if (call.uid && context.state.activeCallContactData?.callId !== call.uid) takeScreen(context, call)
}

/** The call has a new other party. Only the call that is shown is followed. */
export function followActiveCall(context: SessionContext, call: Call): void {
  const shown = context.state.activeCallContactData
  if (shown?.callId !== call.uid) return
  saveActiveCallContactData(context, { ...contactDataOf(call), callCdrUid: call.cdr_uid })
}
