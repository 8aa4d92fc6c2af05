// What a page does that goes in the middle of a call, as by a reload: the other side would wait in silence for a minute.
import { isDesktop } from '#ui/foundation/desktop.ts'
import { hangupActiveCalls, hasActiveCalls } from '#ui/session/end/logout.ts'
import { isLoaded } from '#ui/state/engines/engines.ts'
import { store } from '#ui/state/store.ts'

export function endCallsWithPage(): void {
  window.addEventListener('pagehide', hangupActiveCalls)
  // On the desktop a question would silently keep the window open.
  if (isDesktop) return
  window.addEventListener('beforeunload', (event) => {
    if (hasActiveCalls() || isWrappingUp()) event.preventDefault()
  })
}

/** What an agent notes after a queue call is nowhere else, and the PBX doesn't list the call again. */
function isWrappingUp(): boolean {
  if (!isLoaded('callManager')) return false
  const { callSessions, interruptedCalls } = store.state.callmanager
  return [...callSessions, ...interruptedCalls].some(({ wrapup }) => wrapup)
}
