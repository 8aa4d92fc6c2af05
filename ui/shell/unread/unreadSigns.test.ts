// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import '#ui/app/sessionEngines.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import { Branding } from '#ui/foundation/look/branding.ts'
import {
  numberOfNotifications,
  numberOfNotificationsNonMuted,
  unreadOfTab,
  waitingOfTab,
} from '#ui/shell/unread/unreadKinds.ts'
import { useUnreadSigns } from '#ui/shell/unread/unreadSigns.ts'
import { engine } from '#ui/state/engines/engines.ts'
import { SocketState } from '#ui/state/session/socket.ts'
import { commit } from '#ui/state/store.ts'
import { NavigationTab } from '#ui/state/values.ts'

test('the title blinks from a change that nobody saw until the window is looked at', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  commit('socket/SET_SOCKET_STATE', SocketState.AUTHORIZED)
  const scope = effectScope()
  scope.run(useUnreadSigns)
  const titles = async () => {
    const seen: string[] = []
    for (let second = 0; second < 3; second++) {
      await vi.advanceTimersByTimeAsync(1000)
      seen.push(document.title.replace(Branding.APP_NAME, 'App'))
    }
    return seen
  }

  commit('chat/UPDATE_SESSIONS', [{ id: 's', unread: 149 }])
  expect(await titles()).toEqual(['(149) App', '(149) App', '(149) App'])
  commit('SET_FIELDS', { tabFocused: false })
  await nextTick()
  commit('callhistory/SET_LOCAL_MISSED_CALLS_COUNT', 1)
  // A new count shows only after this time, since what is read as soon as it arrives doesn't count.
  await vi.advanceTimersByTimeAsync(250)
  expect(await titles()).toEqual(['(150) App', 'You have new notifications', '(150) App'])
  commit('SET_FIELDS', { tabFocused: true })
  expect(await titles()).toEqual(['(150) App', '(150) App', '(150) App'])

  commit('SET_FIELDS', { tabFocused: false })
  commit('callhistory/SET_LOCAL_MISSED_CALLS_COUNT', 2)
  await nextTick()
  scope.stop()
  expect(await titles()).toEqual(['App', 'App', 'App'])

  const next = effectScope()
  next.run(useUnreadSigns)
  expect(document.title).toMatch(/^\(151\)/)
  next.stop()
})

test('conversations that wait for any agent count in the total, and apart on their tab', () => {
  commit('socket/SET_SOCKET_STATE', SocketState.AUTHORIZED)
  const before = numberOfNotifications()
  const unread = vi.spyOn(engine('contactCentre'), 'unread')
  onTestFinished(() => unread.mockRestore())
  unread.mockImplementation((kind) =>
    kind === 'email' ? { own: 2, unassigned: 3 } : { own: 0, unassigned: 1 },
  )
  expect(numberOfNotifications() - before).toBe(6)
  expect([unreadOfTab(NavigationTab.EMAIL), waitingOfTab(NavigationTab.EMAIL)]).toEqual([2, 3])
})

test('a muted group counts in the total, but not in what makes the tray flash', () => {
  commit('CLEAR_STATE')
  commit('socket/SET_SOCKET_STATE', SocketState.AUTHORIZED)
  commit('callhistory/SET_LOCAL_MISSED_CALLS_COUNT', 1)
  commit('chat/UPDATE_SESSIONS', [
    { id: 's', unread: 2 },
    { id: 'g', unread: 4, group: { muted: true } },
  ])
  expect([numberOfNotifications(), numberOfNotificationsNonMuted()]).toEqual([7, 3])
})
