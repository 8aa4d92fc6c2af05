import '#ui/testing/page.ts'
import { expect, test, vi } from 'vitest'
import { onSleep } from '#ui/foundation/system/sleep.ts'

test('a night is a sleep, and a page that nobody sees for long is none', () => {
  vi.useFakeTimers()
  const slept = vi.fn()
  const stop = onSleep(slept)
  const passUnseen = (ms: number) => {
    vi.setSystemTime(Date.now() + ms)
    vi.advanceTimersByTime(1000)
  }
  for (let minute = 0; minute < 10; minute++) passUnseen(60_000)
  expect(slept).not.toHaveBeenCalled()
  passUnseen(8 * 3_600_000)
  expect(slept).toHaveBeenCalledOnce()
  stop()
  passUnseen(8 * 3_600_000)
  expect(slept).toHaveBeenCalledOnce()
  vi.useRealTimers()
})
