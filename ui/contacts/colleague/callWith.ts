// Which call a person's pane is about.
import type { CallSession } from '#ui/calls/engine/records/callSession.ts'
import { store } from '#ui/state/store.ts'

/** The call with an extension. If there are several, it is the one in focus, which may have no number at all. */
export function callWith(extension: string): CallSession | undefined {
  const { activeCallContactData: active, callSessions } = store.state.callmanager
  const inFocus =
    active?.extension === extension
      ? store.getters['callmanager/getCallSessionByUid'](active.callId)
      : undefined
  return inFocus ?? callSessions.find(({ number }) => number === extension)
}
