// @vitest-environment happy-dom
// The day that labels go by, on a computer that sleeps.
import { expect, onTestFinished, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { useToday } from '#ui/widgets/conversation/useToday.ts'

test('after a night of sleep, in which no timer runs, it is the next day within a minute', () => {
  vi.useFakeTimers({ now: new Date(2031, 2, 5, 18) })
  const scope = effectScope()
  onTestFinished(() => {
    scope.stop()
    vi.useRealTimers()
  })
  const today = scope.run(useToday)!
  const before = today.value
  vi.setSystemTime(new Date(2031, 2, 6, 8))
  vi.advanceTimersByTime(60_000)
  expect([new Date(before).getDate(), new Date(today.value).getDate()]).toEqual([5, 6])
})
