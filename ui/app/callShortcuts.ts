// Keys that act on the call which the user is most likely dealing with, from anywhere in the main window.
import { engine } from '#ui/state/engines/engines.ts'
import type { CallManager, CallSession } from '#ui/state/engines/calls.ts'
import { useKeyboardShortcut } from '#ui/kit/keys/useKeyboardShortcut.ts'

/** The call that is shown; else one that rings, one that is spoken on, or any. */
function findActiveSession({ callSessions, activeCallContactData }: CallManager): CallSession | undefined {
  const { callId } = activeCallContactData
  return (
    (callId ? callSessions.find(({ call }) => call?.uid === callId) : undefined) ??
    callSessions.find(({ ringing }) => ringing) ??
    callSessions.find(({ incall, softphone_options }) => incall && !softphone_options.onHold) ??
    callSessions.find(({ incall }) => incall)
  )
}

type Act = (calls: CallManager, session: CallSession) => unknown

const shortcuts: Readonly<Record<string, Act>> = {
  'Mod+Alt+A': (calls, session) => session.ringing && calls.answerCallSession(session),
  'Mod+Alt+H': (calls, session) => calls.hangupCallSession(session),
  'Mod+Alt+M': onSoftphone((calls, session) =>
    session.softphone_options.micMuted ? calls.unmuteCallSession(session) : calls.muteCallSession(session),
  ),
  'Mod+Alt+L': onSoftphone((calls, session) =>
    session.softphone_options.onHold ? calls.unholdCallSession(session) : calls.holdCallSession(session),
  ),
}

/** What can't be done to a call on a desk phone or the mobile app. */
function onSoftphone(act: Act): Act {
  return (calls, session) => session.softphone_options.softphone && act(calls, session)
}

/** Lives as long as the component that calls it. */
export function useCallKeyboardShortcuts(): void {
  for (const [keys, act] of Object.entries(shortcuts))
    useKeyboardShortcut(
      keys,
      () => {
        const calls = engine('callManager')
        const session = calls && findActiveSession(calls)
        if (session) act(calls, session)
      },
      { allowInInputs: true },
    )
}
