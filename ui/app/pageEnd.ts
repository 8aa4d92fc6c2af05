// What a page does that goes in the middle of a call, as by a reload: the other side would wait in silence for a minute, and
// what was being written about the call would be lost.
import { isDesktop } from '#ui/foundation/desktop.ts'
import { hangupActiveCalls, hasActiveCalls, sendUnfinishedSubject } from '#ui/session/end/logout.ts'
import { engine, isLoaded } from '#ui/state/engines/engines.ts'
import { store } from '#ui/state/store.ts'

/** Ends the calls of this page. A system that shuts down lets no page go first, so the program calls this then, too. */
export function endCalls(): void {
  keepUnfinished()
  hangupActiveCalls()
}

export function endCallsWithPage(): void {
  window.addEventListener('pagehide', endCalls)
  // On the desktop a question would silently keep the window open.
  if (isDesktop) return
  window.addEventListener('beforeunload', (event) => {
    if (hasActiveCalls() || isWrappingUp()) event.preventDefault()
  })
}

/**
 * Keeps what is being written about the calls that end with this page. Calls on other phones go on, and so does what is
 * written there.
 */
function keepUnfinished(): void {
  if (!isLoaded('callManager')) return
  for (const session of engine('callManager').callSessions) {
    const { call, wrapup, softphone_options } = session
    if (!wrapup && !softphone_options.softphone) continue
    engine('contactCentre').keepUnfinished(call.cdr_uid || call.uid)
    sendUnfinishedSubject(session)
  }
}

/**
 * Whether the user is noting what came of a queue's call. The notes are nowhere else, and the PBX doesn't list the call
 * again.
 */
function isWrappingUp(): boolean {
  if (!isLoaded('callManager')) return false
  const { callSessions, interruptedCalls } = store.state.callmanager
  return [...callSessions, ...interruptedCalls].some(({ wrapup }) => wrapup)
}
