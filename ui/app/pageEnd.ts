// What a page does that goes in the middle of a call, as by a reload: the other side would wait in silence for a minute.
import { isDesktop } from '#ui/foundation/desktop.ts'
import { hangupActiveCalls, hasActiveCalls } from '#ui/session/end/logout.ts'

export function endCallsWithPage(): void {
  window.addEventListener('pagehide', hangupActiveCalls)
  // On the desktop a question would silently keep the window open.
  if (isDesktop) return
  window.addEventListener('beforeunload', (event) => {
    if (hasActiveCalls()) event.preventDefault()
  })
}
