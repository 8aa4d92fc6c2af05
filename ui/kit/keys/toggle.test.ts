import { expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { toggleOf } from '#ui/kit/keys/toggle.ts'

test('whoever presses "Mute" a moment after somebody else has muted them stays muted, and own presses all count', () => {
  vi.useFakeTimers()
  const isOn = ref(true)
  const press = toggleOf(
    () => isOn.value,
    (isWanted) => (isOn.value = isWanted),
  )
  const after = [1, 2].map(() => (press(), isOn.value))
  isOn.value = false
  press()
  after.push(isOn.value)
  vi.advanceTimersByTime(1500)
  press()
  expect([...after, isOn.value]).toEqual([false, true, false, true])
  vi.useRealTimers()
})

test('a press that a server has refused excuses no later one', () => {
  vi.useFakeTimers()
  const isOn = ref(true)
  const change = vi.fn()
  const press = toggleOf(() => isOn.value, change)
  press()
  vi.advanceTimersByTime(10_000)
  isOn.value = false
  press()
  expect(change.mock.calls).toEqual([[false]])
  vi.useRealTimers()
})
