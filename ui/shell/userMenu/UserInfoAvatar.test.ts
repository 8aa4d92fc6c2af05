// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import '#ui/state/pinia.ts'
import '#ui/app/sessionEngines.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { nextTick } from 'vue'
import DialpadCallerId from '#ui/calls/dialpad/DialpadCallerId.vue'
import { PresenceStatus } from '#ui/session/presence.wire.ts'
import UserInfoAvatar from '#ui/shell/userMenu/UserInfoAvatar.vue'
import '#ui/shell/userMenu/UserInfoMenu.vue'
import { emitter } from '#ui/state/session/proxyEvents.ts'
import { dispatch, store } from '#ui/state/store.ts'
import { mount } from '#ui/testing/mount.ts'

test('a status from the tray opens its form; Available is set at once, each time', async () => {
  const changed = vi.fn()
  onTestFinished(emitter.on('change-status', changed))
  const { root } = mount(UserInfoAvatar)
  const isDone = () => store.state.presenceStatus === null && !root.querySelector('[role="dialog"]')

  for (const status of [PresenceStatus.IDLE, PresenceStatus.IDLE]) {
    await dispatch('setTrayPresenceStatus', status)
    await expect.poll(isDone).toBe(true)
  }
  await dispatch('setTrayPresenceStatus', PresenceStatus.AFK)
  await expect.poll(() => root.querySelector('h2')?.textContent).toBe('Away')
  root.querySelector('form')?.requestSubmit()
  await expect.poll(isDone).toBe(true)
  expect(changed.mock.calls.map(([status]: unknown[]) => status)).toEqual(
    [0, 0, 3].map((sc) => ({ sc, sm: '' })),
  )
})

test('a screen that appears under the open menu leaves it open, and the keys with it', async () => {
  const { root } = mount(UserInfoAvatar)
  root.querySelector('button')?.click()
  await expect.poll(() => document.activeElement?.getAttribute('role')).toBe('menuitem')
  mount(DialpadCallerId)
  await nextTick()
  expect([store.state.showUserInfoMenu, document.activeElement?.getAttribute('role')]).toEqual([
    true,
    'menuitem',
  ])
})
