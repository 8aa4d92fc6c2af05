// The call on which keys act that name none, such as the shortcuts and the digits for a machine at the other end.
import type { CallSession } from '#ui/calls/engine/records/callSession.ts'
import { useSettledKeys } from '#ui/kit/keys/vActsOn.ts'
import { store } from '#ui/state/store.ts'

/** The call that is shown; else one that rings, one that is spoken on, or any. */
export function findActiveSession(): CallSession | undefined {
  const { callSessions, activeCallContactData } = store.state.callmanager
  return (
    store.getters['callmanager/getCallSessionByUid'](activeCallContactData?.callId ?? '') ??
    callSessions.find(({ ringing }) => ringing) ??
    callSessions.find(({ incall, softphone_options }) => incall && !softphone_options.onHold) ??
    callSessions.find(({ incall }) => incall)
  )
}

let keys: ReturnType<typeof useSettledKeys>

/** Once the store has the calls. */
export function watchCallKeys(): void {
  keys = useSettledKeys(() => findActiveSession()?.id)
}

/** False for a moment after another call has by itself become the one that the keys act on. */
export const areCallKeysSettled = (): boolean => keys.areSettled()

/** The call itself has gone to somebody else. */
export const unsettleCallKeys = (): void => void keys.unsettle()

/** What is left of a card's number, or of a sentence, goes to no other call. */
export const takesNextKey = (): boolean => keys.takesNextInRow()
