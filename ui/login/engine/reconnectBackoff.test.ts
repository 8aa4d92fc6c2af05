// How long the program waits before it signs in again.
import '#ui/testing/page.ts'
import { expect, test, vi } from 'vitest'
import { ReconnectBackoff } from './reconnectBackoff.ts'

test('seven attempts with longer and longer pauses, and a fresh start after a reset', () => {
  vi.useFakeTimers({ now: 0 })
  const times: number[] = []
  const backoff = new ReconnectBackoff(() => {
    times.push(Date.now())
    backoff.schedule()
  })
  backoff.schedule()
  // Scheduling again doesn't double the attempt that is due.
  backoff.cancelPending()
  backoff.reset()
  backoff.schedule()
  vi.runAllTimers()
  expect(times).toEqual([500, 1500, 4500, 11_500, 26_500, 56_500, 116_500])
  expect(backoff.isPending.value).toBe(false)

  backoff.reset()
  backoff.schedule()
  vi.advanceTimersByTime(500)
  expect(times).toHaveLength(8)
  backoff.reset()
  vi.useRealTimers()
})
