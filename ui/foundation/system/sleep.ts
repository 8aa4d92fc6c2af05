// Tells that the computer sleeps. What was switched on for this moment isn't meant for whoever opens the lid next morning.
import { desktopAPI } from '#ui/foundation/desktop.ts'

const TICK_MS = 1000
/** A browser tells of no sleep, and holds back the timers of a page that nobody sees for up to a minute. */
const LONGEST_PAUSE_MS = 120_000

const listeners = new Set<() => void>()
desktopAPI?.onSystemSuspend(() => listeners.forEach((listener) => listener()))

/**
 * Calls the listener before a sleep where the host tells of it, and otherwise right after a long one. The returned function
 * ends that.
 */
export function onSleep(listener: () => void): () => void {
  let last = Date.now()
  const clock = setInterval(() => {
    const now = Date.now()
    if (now - last > LONGEST_PAUSE_MS) listener()
    last = now
  }, TICK_MS)
  listeners.add(listener)
  return () => {
    clearInterval(clock)
    listeners.delete(listener)
  }
}
