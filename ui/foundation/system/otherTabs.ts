// What the user does in the browser's other tabs. They share the microphone and the session, and any page can open one.
import { promiseTimeout } from '@vueuse/core'
import { watch } from 'vue'
import { isDesktop } from '#ui/foundation/desktop.ts'

export type Activity =
  /** The softphone has a call, which may still ring. */
  | 'call'
  | 'meeting'
  /** In a meeting, and signed in. */
  | 'session-with-meeting'
  /** Speaking on the softphone. */
  | 'phone'
  /** Speaking on another phone, as the session tells. */
  | 'other-phone'
  /** Recording a voice message. */
  | 'dictation'
  /** Unmuted in a meeting. */
  | 'open-meeting'

/** This tab's locks end with this name, so that it can tell them from those of other tabs. */
const TAB = crypto.randomUUID()

/** Where a browser may store nothing, its tabs can't tell each other anything. */
const noLocks = () => undefined

const nameOf = (activity: Activity) => `${activity}-in-tab`

/** Tells the other tabs of an activity for as long as `isSo` is true. */
export function tellOtherTabs(activity: Activity, isSo: () => boolean): void {
  if (isDesktop) return
  const name = nameOf(activity)
  const channel = new BroadcastChannel(name)
  watch(isSo, (isBeginning, _, onCleanup) => {
    if (!isBeginning) return
    const end = new Promise((resolve) => onCleanup(() => resolve(undefined)))
    const hold = () => {
      channel.postMessage('begins')
      return end
    }
    navigator.locks.request(`${name} ${TAB}`, hold).catch(noLocks)
  })
}

/** The name of a lock by which another tab tells of the activity. */
async function findLock(activity: Activity): Promise<string | undefined> {
  const { held = [] } = (await navigator.locks.query().catch(noLocks)) ?? {}
  return held
    .map(({ name = '' }) => name)
    .find((name) => name.startsWith(`${nameOf(activity)} `) && !name.endsWith(TAB))
}

/** Calls `tell` with whether the activity goes on in another tab, at first and at each change. */
export function followOtherTabs(activity: Activity, tell: (isSo: boolean) => void): void {
  if (isDesktop) return
  const look = async (): Promise<void> => {
    const lock = await findLock(activity)
    tell(lock !== undefined)
    // The lock is free as soon as the other tab has ended the activity, or is gone.
    if (lock) void navigator.locks.request(lock, () => undefined).then(look)
  }
  new BroadcastChannel(nameOf(activity)).addEventListener('message', () => void look())
  void look()
}

/** A tab that has just been left or loaded anew may hold its lock for a moment, and on a busy computer for longer. */
const [RELEASE_MS, LOOK_EVERY_MS] = [2000, 200]

/**
 * Finds what a sign-in here would break off in another tab: its call, or its session with a meeting. It asks the browser for
 * the locks, since a tab may be too busy to answer.
 */
export async function findBusyTab(): Promise<'call' | 'meeting' | undefined> {
  if (isDesktop) return undefined
  for (let left = RELEASE_MS; ; left -= LOOK_EVERY_MS) {
    const [call, meeting] = await Promise.all([findLock('call'), findLock('session-with-meeting')])
    if (!call && !meeting) return undefined
    if (left <= 0) return call ? 'call' : 'meeting'
    await promiseTimeout(LOOK_EVERY_MS)
  }
}
