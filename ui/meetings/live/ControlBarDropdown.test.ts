// @vitest-environment happy-dom
// The list of microphones, into which a headset is plugged while it is open.
import { expect, test, vi } from 'vitest'
import { h, nextTick, ref } from 'vue'
import ControlBarDropdown from '#ui/meetings/live/ControlBarDropdown.vue'
import { mount, press } from '#ui/testing/mount.ts'

test('the keys stay at a device before which another one comes', async () => {
  const devices = ref(['Desk', 'Webcam'])
  const chosen = vi.fn()
  const entries = () => devices.value.map((id) => ({ id, text: id, choose: () => void chosen(id) }))
  const { root } = mount(() => h(ControlBarDropdown, { list: () => [{ entries: entries() }] }))
  root.querySelector('button')?.click()
  const item = () => document.querySelectorAll<HTMLElement>('[role="menuitem"]')
  await vi.waitUntil(() => item().length === 2)
  item()[0]?.focus()
  devices.value = ['Headset', 'Desk', 'Webcam']
  await nextTick()
  press(document.activeElement ?? document.body, 'Enter')
  await vi.waitUntil(() => chosen.mock.calls.length > 0)
  expect(chosen.mock.calls).toEqual([['Desk']])
})
