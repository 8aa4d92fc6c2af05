// @vitest-environment happy-dom
// The page's side of updates, with a host that only takes notes.
import '#ui/testing/store.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { UpdateInfo, UpdateStatus } from '#host/types/updates.ts'

const host = vi.hoisted(() => {
  const desktopAPI = { checkForUpdates: vi.fn(), downloadUpdate: vi.fn() }
  const get = (known: object, name: string): unknown => Reflect.get(known, name) ?? (() => undefined)
  Object.assign(globalThis, { desktopAPI: new Proxy(desktopAPI, { get }) })
  return desktopAPI
})

import { useModalsStore } from '#ui/state/modals.ts'
import '#ui/state/pinia.ts'
import {
  requestUpdate,
  startQelmUpdatePolling,
  stopQelmUpdatePolling,
} from '#ui/updates/engine/updateChecks.ts'
import { takeUpdateEvent } from '#ui/updates/engine/updateEvents.ts'
import { useUpdateServiceStore } from '#ui/updates/engine/updateService.ts'

const HOUR = 3_600_000
const updates = useUpdateServiceStore()

beforeEach(() => {
  vi.useFakeTimers({ now: 1000 * HOUR })
  vi.clearAllMocks()
  takeUpdateEvent('error')
  updates.$reset()
})
afterEach(() => vi.useRealTimers())

const inHours = (hours: number) => ({ version: '2.0.0', deadline: (Date.now() + hours * HOUR) / 1000 })

/** Gives whether the answer forced the release notes open. */
function check(status: UpdateStatus, info?: UpdateInfo): boolean {
  const modals = useModalsStore()
  modals.updateReleaseNotesModalState(false)
  takeUpdateEvent('checking-for-update')
  takeUpdateEvent(status, info)
  return modals.updateReleaseNotesModalSource === 'forced'
}

test('a deadline is seen to pass from one check to the next', () => {
  const offer = inHours(36)
  const seen = [0, 13, 23].map((hours) => {
    vi.advanceTimersByTime(hours * HOUR)
    return [check('update-available', offer), updates.qelmDaysLeft]
  })
  expect(seen).toEqual([
    [false, 1],
    [false, 0],
    [true, 0],
  ])
  expect([check('update-available', { deadline: 0 }), updates.qelmDaysLeft]).toEqual([false, null])
})

test('what the user asked for is fetched at once, and is not forced on them until it fails', () => {
  requestUpdate()
  expect(check('update-available', inHours(-1))).toBe(false)
  expect(host.downloadUpdate).toHaveBeenCalledOnce()
  expect(check('update-available', inHours(-1))).toBe(false)
  check('error', { message: 'disk full' })
  expect([updates.updateStatus, updates.updateError]).toEqual(['error', 'disk full'])
  expect(check('update-available', inHours(-1))).toBe(true)
})

test('one timer asks at once and every hour, until an update waits to be installed', () => {
  startQelmUpdatePolling()
  startQelmUpdatePolling()
  vi.advanceTimersByTime(HOUR)
  expect(host.checkForUpdates).toHaveBeenCalledTimes(2)

  stopQelmUpdatePolling()
  vi.advanceTimersByTime(HOUR)
  startQelmUpdatePolling()
  expect(host.checkForUpdates).toHaveBeenCalledTimes(3)

  takeUpdateEvent('update-downloaded')
  vi.advanceTimersByTime(HOUR)
  expect(host.checkForUpdates).toHaveBeenCalledTimes(3)
})
