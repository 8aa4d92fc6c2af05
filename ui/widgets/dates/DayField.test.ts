// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { mount, press } from '#ui/testing/mount.ts'
import DayField from '#ui/widgets/dates/DayField.vue'

test('a calendar that was opened with an arrow key gives the arrow keys back when it closes', async () => {
  const { root } = mount(DayField, { label: 'Start', modelValue: new Date(2027, 4, 13), unread: '' })
  const field = root.querySelector('input')!
  const isOpen = () => document.querySelector('[role="grid"]') !== null
  press(field, 'ArrowDown')
  await vi.waitUntil(isOpen)
  expect(press(field, 'ArrowLeft').defaultPrevented).toBe(true)
  press(field, 'Enter')
  await vi.waitUntil(() => !isOpen())
  expect(press(field, 'ArrowLeft').defaultPrevented).toBe(false)
})
