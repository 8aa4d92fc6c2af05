import { expect, onTestFinished, test, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { useFirstHit } from '#ui/kit/keys/useFirstHit.ts'

test('a hit that has just come first by itself is not meant yet; the first one of another search is', async () => {
  vi.useFakeTimers()
  const scope = effectScope()
  onTestFinished(() => {
    scope.stop()
    vi.useRealTimers()
  })
  const [first, text] = [ref('Amara'), ref('am')]
  const firstHit = scope.run(() =>
    useFirstHit(
      () => first.value,
      () => text.value,
    ),
  )!
  first.value = 'Samuel'
  await nextTick()
  expect(firstHit()).toBe('Amara')
  vi.advanceTimersByTime(1200)
  expect(firstHit()).toBe('Samuel')

  first.value = 'Tomasz'
  text.value = 'tom'
  await nextTick()
  expect(firstHit()).toBe('Tomasz')
})
