// @vitest-environment happy-dom
// Keys as each platform's keyboard names them.
import { expect, test, vi } from 'vitest'
import { mount } from '#ui/testing/mount.ts'

test.each([
  ['Windows NT 10.0', 'mod k', 'Ctrl+K'],
  ['Windows NT 10.0', ['alt', 'up'], 'Alt+↑'],
  ['Macintosh', 'Shift + mod+k', '⇧+⌘+K'],
  ['Macintosh', 'esc', 'esc'],
])('on %s %j reads %s', async (platform, keys, text) => {
  vi.stubGlobal('navigator', { userAgent: `Mozilla/5.0 (${platform})` })
  vi.resetModules()
  const { default: BaseKbd } = await import('#ui/kit/keys/BaseKbd.vue')
  vi.unstubAllGlobals()
  expect(mount(BaseKbd, { keys }).root.textContent).toBe(text)
})
