// What the compiler must refuse: a line below that compiles after all fails the type check.
import '#ui/testing/store.ts'
import { expect, test } from 'vitest'
import { t } from '#ui/foundation/internationalisation.ts'
import { RouteNames } from '#ui/state/routes/routeNames.ts'
import { SettingsStorageService } from '#ui/foundation/settingsStorageService.ts'
import { commit, dispatch, store } from '#ui/state/store.ts'
import type { Router } from 'vue-router'

export function refused(router: Router) {
  // @ts-expect-error a number is no host
  commit('socket/SET_SERVER_IP', 7)
  // @ts-expect-error the payload is missing
  commit('socket/SET_SERVER_IP')
  // @ts-expect-error no such action
  void dispatch('socket/connectNow')
  // @ts-expect-error no such module
  void dispatch('phone/setRingVolume', 1)
  // @ts-expect-error it takes nothing
  void dispatch('clearState', true)
  // @ts-expect-error no such field
  commit('SET_FIELDS', { tabFocussed: true })
  // @ts-expect-error a volume is a number
  void dispatch('preferences/setRingVolume', 'loud')
  // @ts-expect-error it would not be saved: `usePreferences` is there to set it
  store.state.preferences.meeting.mirrorMyVideo = true
  // @ts-expect-error no such getter
  expect('isSignedIn' satisfies keyof typeof store.getters)
  // @ts-expect-error no such dialog
  SettingsStorageService.dialogShown('nora', 'download').set(false)
  // @ts-expect-error a group is no text
  t('login')
  // @ts-expect-error the extension is missing
  void router.push({ name: RouteNames.CONTACT_DETAIL, params: {} })
}

test('an action changes the state of its module and gives back its result', async () => {
  await dispatch('socket/storeUserEmail', 'zoë@larkfield.test')
  expect(store.getters['socket/getDecodedUserEmail']).toBe('zoë@larkfield.test')
  expect(store.state.socket.userEmail).not.toContain('zo')
})
