// Keys that act on the call which the user is most likely dealing with, from anywhere in the main window.
import { engine, isLoaded } from '#ui/state/engines/engines.ts'
import type { CallSession } from '#ui/calls/engine/records/callSession.ts'
import type { CallManager } from '#ui/state/engines/ports.ts'
import { useKeyboardShortcut } from '#ui/kit/keys/useKeyboardShortcut.ts'

/** The call that is shown; else one that rings, one that is spoken on, or any. */
function findActiveSession({ callSessions, activeCallContactData }: CallManager): CallSession | undefined {
  const callId = activeCallContactData?.callId
  return (
    (callId ? callSessions.find(({ call }) => call.uid === callId) : undefined) ??
    callSessions.find(({ ringing }) => ringing) ??
    callSessions.find(({ incall, softphone_options }) => incall && !softphone_options.onHold) ??
    callSessions.find(({ incall }) => incall)
  )
}

interface Shortcut {
  appliesTo: (session: CallSession) => boolean | undefined
  act: (calls: CallManager, session: CallSession) => unknown
}

/** A call on a desk phone or the mobile app can be neither muted nor held from here. */
const isOnSoftphone = ({ softphone_options }: CallSession) => softphone_options.softphone

const shortcuts: Readonly<Record<string, Shortcut>> = {
  'Mod+Alt+A': {
    appliesTo: ({ ringing }) => ringing,
    act: (calls, session) => calls.answerCallSession(session),
  },
  'Mod+Alt+H': { appliesTo: () => true, act: (calls, session) => calls.hangupCallSession(session) },
  'Mod+Alt+M': {
    appliesTo: isOnSoftphone,
    act: (calls, session) =>
      session.softphone_options.micMuted ? calls.unmuteCallSession(session) : calls.muteCallSession(session),
  },
  'Mod+Alt+L': {
    appliesTo: isOnSoftphone,
    act: (calls, session) =>
      session.softphone_options.onHold ? calls.unholdCallSession(session) : calls.holdCallSession(session),
  },
}

/** What the shortcut would do now; nothing where it doesn't apply. */
function findAction({ appliesTo, act }: Shortcut): (() => unknown) | undefined {
  if (!isLoaded('callManager')) return undefined
  const calls = engine('callManager')
  const session = findActiveSession(calls)
  return session && appliesTo(session) ? () => act(calls, session) : undefined
}

/** Lives as long as the component that calls it. Without a call the keys are the user's: many layouts type with them. */
export function useCallKeyboardShortcuts(): void {
  for (const [keys, shortcut] of Object.entries(shortcuts))
    useKeyboardShortcut(keys, () => findAction(shortcut)?.(), {
      allowInInputs: true,
      enabled: () => findAction(shortcut) !== undefined,
    })
}
