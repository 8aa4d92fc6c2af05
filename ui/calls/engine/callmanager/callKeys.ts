// The call on which keys act that name none, such as the shortcuts and the digits for a machine at the other end.
import type { CallSession } from '#ui/calls/engine/records/callSession.ts'
import { useSettledKeys } from '#ui/kit/keys/useSettledKeys.ts'
import { store } from '#ui/state/store.ts'

/** The call that is shown, unless it is over; else one that rings, one that is spoken on, or any. */
export function findActiveSession(): CallSession | undefined {
  const { callSessions, activeCallContactData } = store.state.callmanager
  const shown = store.getters['callmanager/getCallSessionByUid'](activeCallContactData?.callId ?? '')
  return (
    (shown?.wrapup ? undefined : shown) ??
    callSessions.find(({ ringing }) => ringing) ??
    callSessions.find(({ incall, softphone_options }) => incall && !softphone_options.onHold) ??
    callSessions.find(({ incall }) => incall)
  )
}

/** Also one that hasn't taken the screen from what the user is busy with. */
export function findRingingSession(): CallSession | undefined {
  const active = findActiveSession()
  if (active?.ringing) return active
  return store.state.callmanager.callSessions.find(({ ringing, waitsForScreen }) => ringing && waitsForScreen)
}

/** Whoever hears the user, whatever is shown: nobody may be told of a closed microphone who is still heard. */
export const findHeardSession = (): CallSession | undefined =>
  store.state.callmanager.callSessions.find(({ isHeard }) => isHeard) ?? findActiveSession()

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
