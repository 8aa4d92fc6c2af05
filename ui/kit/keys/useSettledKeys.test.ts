import { expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { useSettledKeys } from '#ui/kit/keys/useSettledKeys.ts'

test('the rest of a number goes to no other thing, before a pause', () => {
  vi.useFakeTimers()
  const thing = ref<string | undefined>('a')
  const keys = useSettledKeys(() => thing.value)
  const taken = [keys.takesNextInRow()]
  thing.value = 'b'
  for (const ms of [100, 1000, 1000, 2000]) {
    vi.advanceTimersByTime(ms)
    taken.push(keys.takesNextInRow())
  }
  expect(taken).toEqual([true, false, false, false, true])
})
