// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import { expect, test, vi } from 'vitest'
import { useScreensStore } from '#ui/meetings/engine/session/screensStore.ts'
import { useEndOfControl } from '#ui/meetings/live/useEndOfControl.ts'
import { mount, press } from '#ui/testing/mount.ts'

test('what is still typed when control over a screen ends does nothing here, until the user pauses', () => {
  vi.useFakeTimers()
  const screens = useScreensStore()
  mount({ setup: () => (useEndOfControl(), () => null) })
  const isHeard = () => !press(document.body, 'm').defaultPrevented
  expect(isHeard()).toBe(true)
  screens.hasRemoteControl = true
  screens.hasRemoteControl = false
  for (let letter = 0; letter < 5; letter++) {
    expect(isHeard()).toBe(false)
    vi.advanceTimersByTime(500)
  }
  vi.advanceTimersByTime(1000)
  expect(isHeard()).toBe(true)
  vi.useRealTimers()
})
