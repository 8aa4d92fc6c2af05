// Whether one of the browser's tabs carries a call. Another one that signed in would end it, and any page can open one.
import { isDesktop } from '#ui/foundation/desktop.ts'

const LOCK = 'call-in-tab'

/** A tab that has just been left or loaded anew may hold its lock for a moment. */
const RELEASE_MS = 500

/** Says so to the other tabs until the promise is settled. */
export function announceCall(ended: Promise<unknown>): void {
  if (!isDesktop) void navigator.locks.request(LOCK, () => ended)
}

export async function isCallInOtherTab(): Promise<boolean> {
  if (isDesktop) return false
  const signal = AbortSignal.timeout(RELEASE_MS)
  return navigator.locks.request(LOCK, { signal }, () => false).catch(() => true)
}
