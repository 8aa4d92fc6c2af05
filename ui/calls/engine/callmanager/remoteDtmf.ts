// The keys that the other party presses, typed for the user: into the keypad, or into the application in front.
import { findCallSessionByUid, type CallManagerState as State } from '#ui/calls/engine/callmanager/state.ts'
import { desktopAPI } from '#ui/foundation/desktop.ts'
import type { CallDtmfEvent } from '#ui/session/calls.wire.ts'
import type { ActionContext } from '#ui/state/operations.ts'

interface OfCall {
  uid: string
}

export const remoteDtmfMutations = {
  /** Switches remote DTMF on for one call, and off for all others. */
  SET_REMOTE_DTMF_ENABLED(state: State, { uid }: OfCall): void {
    for (const session of state.callSessions) session.remoteDtmfEnabled = session.call.uid === uid
  },
  CLEAR_REMOTE_DTMF(state: State, { uid }: OfCall): void {
    const session = findCallSessionByUid(state, uid)
    if (session) session.remoteDtmfEnabled = false
  },
  APPEND_REMOTE_DTMF_KEYPAD_DIGIT(state: State, digit: string): void {
    state.remoteDtmfKeypadBuffer += digit
  },
  CLEAR_REMOTE_DTMF_KEYPAD_BUFFER(state: State): void {
    state.remoteDtmfKeypadBuffer = ''
  },
}

type Context = ActionContext<State, typeof remoteDtmfMutations>

export const remoteDtmfActions = {
  enableRemoteDtmf({ commit }: Context, call: OfCall): void {
    commit('CLEAR_REMOTE_DTMF_KEYPAD_BUFFER')
    commit('SET_REMOTE_DTMF_ENABLED', call)
  },
  clearRemoteDtmf({ state, commit }: Context, call: OfCall): void {
    if (!findCallSessionByUid(state, call.uid)?.remoteDtmfEnabled) return
    commit('CLEAR_REMOTE_DTMF', call)
    commit('CLEAR_REMOTE_DTMF_KEYPAD_BUFFER')
  },
  takeRemoteDtmf({ state, commit }: Context, { uid, digit }: Pick<CallDtmfEvent, 'uid' | 'digit'>): void {
    if (!findCallSessionByUid(state, uid)?.remoteDtmfEnabled || !/^[\d*#]$/.test(digit)) return
    if (document.hasFocus()) commit('APPEND_REMOTE_DTMF_KEYPAD_DIGIT', digit)
    else if (/\d/.test(digit)) desktopAPI?.injectRemoteDtmf(digit)
  },
}
