import { expect, onTestFinished, test, vi } from 'vitest'
import { nextTick, ref } from 'vue'
import { useSettledCount } from '#ui/kit/marks/useSettledCount.ts'

test('a count that falls again at once never shows, a lasting or ever growing one does, and less shows at once', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const count = ref(2)
  const shown = useSettledCount(() => count.value)
  const after = async (ms: number, next: number) => {
    count.value = next
    await nextTick()
    await vi.advanceTimersByTimeAsync(ms)
    return shown.value
  }
  expect([await after(100, 3), await after(1000, 2), await after(1000, 3), await after(0, 1)]).toEqual([
    2, 2, 3, 1,
  ])
  for (let next = 2; next <= 12; next++) await after(100, next)
  expect(shown.value).toBeGreaterThan(8)
})
