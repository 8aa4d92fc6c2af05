// The phones that a centrally managed installation brings: for users who have not chosen, and for nobody else.
import '#ui/testing/desktopPage.ts'
import '#ui/testing/store.ts'
import { afterEach, expect, test, vi } from 'vitest'
import type { MsiEnterpriseConfig } from '#host/types/app.ts'
import type { DesktopAPI } from '#host/types/desktopApi.ts'
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { dispatch, store } from '#ui/state/store.ts'
import { session } from '#ui/state/session/session.ts'

const getMsiConfig = vi.fn<DesktopAPI['getMsiConfig']>()
Object.assign(desktopAPI!, { isMsiBuild: true, getMsiConfig })

const saved = (key: string) => localStorage.getItem(`${key}nora`)

afterEach(() => localStorage.clear())

test.each([
  [null, 'false', { useDeskphone: false, useSoftphone: true }],
  ['true', 'true', { useDeskphone: true, useSoftphone: true }],
])('with "use the desk phone" saved as %s', async (stored, kept, phones) => {
  getMsiConfig.mockResolvedValue({ enabledPhoneModes: ' SoftPhone ,fax', defaultPhoneMode: 'Deskphone ' })
  session.currentUserId = 'nora'
  if (stored) localStorage.setItem('preferences-phone-use-deskphone-nora', stored)
  await dispatch('preferences/restorePhonePreferences')
  await dispatch('preferences/applyMsiPhoneDefaults')
  expect(store.state.preferences.phone).toMatchObject(phones)
  expect(saved('preferences-phone-use-deskphone-')).toBe(kept)
  expect(saved('preferences-phone-use-softphone-')).toBe('true')
  expect(saved('settings-default-phone-')).toBe('deskphone')
})

test('an answer that comes after the user has gone changes nothing', async () => {
  session.currentUserId = 'nora'
  const { promise, resolve } = Promise.withResolvers<MsiEnterpriseConfig>()
  getMsiConfig.mockReturnValue(promise)
  const applied = dispatch('preferences/applyMsiPhoneDefaults')
  session.currentUserId = 'tomas'
  resolve({ enabledPhoneModes: 'softphone', defaultPhoneMode: 'softphone' })
  await applied
  expect(localStorage.getItem('preferences-phone-use-deskphone-tomas')).toBeNull()
})
