// Whether one of the browser's tabs carries a call. Another one that signed in would end it, and any page can open one.
import { promiseTimeout } from '@vueuse/core'
import { isDesktop } from '#ui/foundation/desktop.ts'

const LOCK = 'call-in-tab'

/** A tab that has just been left or loaded anew may hold its lock for a moment, and on a busy computer for longer. */
const [RELEASE_MS, LOOK_EVERY_MS] = [2000, 200]

/** Says so to the other tabs until the promise is settled. */
export function announceCall(ended: Promise<unknown>): void {
  if (!isDesktop) void navigator.locks.request(LOCK, () => ended)
}

/** Asks for no answer within a time: a page that has just begun is too busy for one. */
const isHeld = (): Promise<boolean> =>
  navigator.locks.request(LOCK, { ifAvailable: true }, (lock) => lock === null)

export async function isCallInOtherTab(): Promise<boolean> {
  if (isDesktop) return false
  for (let left = RELEASE_MS; await isHeld(); left -= LOOK_EVERY_MS) {
    if (left <= 0) return true
    await promiseTimeout(LOOK_EVERY_MS)
  }
  return false
}
