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

test('a server that nobody reaches is tried every few seconds until it is there, by each client at its own time', () => {
  vi.useFakeTimers({ now: 0 })
  const random = vi.spyOn(Math, 'random').mockReturnValue(0)
  const times: number[] = []
  const backoff = new ReconnectBackoff(() => {
    times.push(Date.now())
    if (times.length === 5) random.mockReturnValue(1)
    // From the seventh attempt on it answers, with a refusal.
    backoff.schedule({ wasAnswered: times.length >= 7 })
  })
  backoff.schedule({ wasAnswered: false })
  vi.advanceTimersByTime(50_000)
  expect(times).toEqual([500, 1500, 4500, 11_500, 18_500, 22_000, 25_500, 40_500])
  backoff.reset()
  vi.restoreAllMocks()
  vi.useRealTimers()
})
