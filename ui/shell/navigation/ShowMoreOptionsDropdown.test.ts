// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import { expect, test, vi } from 'vitest'
import ShowMoreOptionsDropdown from '#ui/shell/navigation/ShowMoreOptionsDropdown.vue'
import { settingsTab } from '#ui/shell/navigation/tabs.ts'
import { mount, press } from '#ui/testing/mount.ts'

test('More lists the tabs that have no room, and the keys open one', async () => {
  const open = vi.fn<() => void>()
  const { root } = mount(ShowMoreOptionsDropdown, { tabs: [{ ...settingsTab, open }] })
  const button = root.querySelector('button')!
  button.click()
  await expect.poll(() => document.activeElement?.getAttribute('role')).toBe('menuitem')
  expect(document.activeElement?.textContent.trim()).toBe('Settings (0)')
  press(document.activeElement!, 'Enter')
  await expect.poll(() => button.getAttribute('aria-expanded')).toBe('false')
  expect(open).toHaveBeenCalledOnce()
})
