import '#ui/testing/page.ts'
import { afterEach, expect, test, vi } from 'vitest'
import { isCallInOtherTab } from '#ui/foundation/system/callInTab.ts'

vi.useFakeTimers()
afterEach(() => vi.restoreAllMocks())

/** The lock is free from then on, and each answer takes so long. */
function holdLock(releasedAt: number, answersAfter: number): void {
  const begin = Date.now()
  vi.spyOn(navigator.locks, 'request').mockImplementation(async (...given: unknown[]) => {
    await new Promise((resolve) => setTimeout(resolve, answersAfter))
    return (given.at(-1) as (lock: object | null) => unknown)(Date.now() - begin < releasedAt ? null : {})
  })
}

test.each([
  ['a busy computer answers late', 0, 5000, false],
  ['the page that was here before goes slowly', 1500, 1, false],
  ['another tab has a call', Infinity, 1, true],
])('when %s', async (_, releasedAt, answersAfter, isElsewhere) => {
  holdLock(releasedAt, answersAfter)
  const answer = isCallInOtherTab()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(await answer).toBe(isElsewhere)
})
