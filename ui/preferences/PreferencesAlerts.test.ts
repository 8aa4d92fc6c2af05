// @vitest-environment happy-dom
// The warning that the page may show no notifications, and what a click on it does.
import '#ui/testing/store.ts'
import { afterEach, expect, test, vi } from 'vitest'
import { useConfirmDialog } from '#ui/kit/dialogs/useConfirmDialog.ts'
import PreferencesAlerts from '#ui/preferences/PreferencesAlerts.vue'
import { mount } from '#ui/testing/mount.ts'

function clickWarning(permission: NotificationPermission) {
  const notifications = {
    permission,
    requestPermission: vi.fn(() => Promise.resolve((notifications.permission = 'granted'))),
  }
  vi.stubGlobal('Notification', notifications)
  const { root } = mount(PreferencesAlerts)
  root.querySelector<HTMLElement>('.warning button')!.click()
  return { root, ...notifications }
}

afterEach(() => vi.unstubAllGlobals())

test('the warning asks for the permission, and goes when it is given', async () => {
  const { root } = clickWarning('default')
  await vi.waitFor(() => expect(root.querySelector('.warning')).toBeNull())
})

test('after a refusal it explains, for the browser would not ask again', () => {
  const { requestPermission } = clickWarning('denied')
  expect(requestPermission).not.toHaveBeenCalled()
  expect(useConfirmDialog().description.value).toContain('Notifications are blocked')
})
