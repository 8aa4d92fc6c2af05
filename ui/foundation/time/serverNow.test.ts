// What time it is at the PBX, by what its frames tell.
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { noteServerTime, serverNow } from '#ui/foundation/time/serverNow.ts'
import { reach } from '#ui/testing/endings.ts'

const HOUR = 3_600_000

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date', 'performance'] }))
afterEach(() => {
  vi.useRealTimers()
  reach('user')
})

test('a clock that is slow stays corrected after nights in which the steady one stood still', () => {
  noteServerTime(Date.now() + HOUR)
  vi.setSystemTime(Date.now() + 60 * HOUR)
  noteServerTime(Date.now() + HOUR)
  expect(serverNow() - Date.now()).toBe(HOUR)
})

test('a time that lay ahead is forgotten within hours, and not before', () => {
  noteServerTime(Date.now() + HOUR)
  const found = Array.from({ length: 5 }, () => {
    noteServerTime(Date.now())
    const ahead = serverNow() - Date.now()
    vi.advanceTimersByTime(0.9 * HOUR)
    return ahead / HOUR
  })
  expect(found).toEqual([1, 1, 1, 1, 0])
})
