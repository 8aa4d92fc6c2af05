// @vitest-environment happy-dom
// What the page does with each push of the host: a host that only remembers who listens, and engines that only take notes.
import '#ui/testing/store.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'

type Listener = (...payload: unknown[]) => void
const { host, push } = vi.hoisted(() => {
  const listeners = new Map<string, Listener>()
  const calls = { sendDuration: vi.fn(() => Promise.resolve()) }
  const members: object = new Proxy(calls, {
    get: (known, name) =>
      (Reflect.get(known, name) as unknown) ??
      ((...subscribed: unknown[]) => void listeners.set(String(name), subscribed.at(-1) as Listener)),
  })
  Object.assign(globalThis, { desktopAPI: members })
  return { host: calls, push: (name: string, ...payload: unknown[]) => listeners.get(name)?.(...payload) }
})

import { initDesktopEventListeners } from '#ui/app/hostEvents/hostEvents.ts'
import '#ui/state/pinia.ts'
import { commit, store } from '#ui/state/store.ts'
import type { CallManager, ChatEngine, Integrations } from '#ui/state/engines/ports.ts'
import { registerEngine, setEngineLoader } from '#ui/state/engines/engines.ts'
import { NOTIFICATION_CLICK } from '#ui/notifications/engine/customNotification.ts'
import { loginActor } from '#ui/login/engine/loginActor.ts'
import { emitter, type CvproxyCommands } from '#ui/state/session/proxyEvents.ts'
import { SocketState } from '#ui/state/session/socket.ts'
import { session } from '#ui/state/session/session.ts'
import { fakeEngine } from '#ui/session/testing/fakeProxy.ts'
import { reach } from '#ui/testing/endings.ts'
import { DatabaseServiceFactory } from '#ui/storage/databaseServiceFactory.ts'

const commands: unknown[][] = []
for (const name of ['change-status', 'dnd', 'call-record'] satisfies (keyof CvproxyCommands)[])
  emitter.on(name, (...payload: unknown[]) => void commands.push([name, ...payload]))
initDesktopEventListeners()

beforeEach(() => {
  commands.length = 0
  vi.clearAllMocks()
  localStorage.clear()
})

test('a thread that is opened before the engines are there waits for them', async () => {
  const tryToOpenThread = vi.fn()
  setEngineLoader(() =>
    Promise.resolve().then(() =>
      registerEngine('chat', { tryToOpenThread } as Partial<ChatEngine> as ChatEngine),
    ),
  )
  push('onOpenThread', { id: 'planning' })
  await vi.waitFor(() => expect(tryToOpenThread).toHaveBeenCalledWith({ id: 'planning' }))
})

test('an open picture or search makes way for each list that is opened from the tray', async () => {
  const makeWay = vi.fn()
  addEventListener(NOTIFICATION_CLICK, makeWay)
  for (const list of ['DialerTab', 'VoicemailTab', 'MeetingList']) push(`onOpen${list}`)
  await vi.waitFor(() => expect(makeWay).toHaveBeenCalledTimes(3))
})

test('the presence that was chosen in the tray goes to the PBX and is remembered, after a reconnect if need be', async () => {
  session.currentUserId = 'nora'
  commit('socket/SET_SOCKET_STATE', SocketState.AUTHORIZED)
  push('onPresenceStatusResponse', false, 1, 1)
  expect(commands).toEqual([])
  push('onPresenceStatusResponse', true, 1, 6, 2, 'In the workshop')
  push('onPresenceStatusResponse', true, 8, 1, 2, 'ignored')
  expect(commands).toEqual([
    ['change-status', { sc: 2, sm: 'In the workshop' }, 60],
    ['change-status', { sc: 1, sm: '' }, 0],
  ])
  commands.length = 0
  expect(localStorage.getItem('presence-status-duration-nora')).toBe('8')
  expect(host.sendDuration.mock.calls).toEqual([[1], [8]])

  for (const comesBack of [true, false]) {
    commit('socket/SET_SOCKET_STATE', SocketState.DISCONNECTED)
    localStorage.clear()
    push('onPresenceStatusResponse', true, 8, 1)
    push('onPresenceStatusResponse', true, 1, 3)
    expect([commands.length, localStorage.length]).toEqual([2, 0])
    if (!comesBack) reach('user')
    commit('socket/SET_SOCKET_STATE', SocketState.AUTHORIZED)
    await nextTick()
    expect(localStorage.getItem('presence-status-duration-nora')).toBe(comesBack ? '1' : null)
    commands.length = 0
  }
})

test('do-not-disturb is switched to what it is not', () => {
  push('onToggleDND', { dnd: 1 })
  push('onToggleDND', { dnd: 0 })
  expect(commands).toEqual([
    ['dnd', 0],
    ['dnd', 1],
  ])
})

test('a link dials its number unless that could do more than call, or pauses the recording of the call that is spoken on where that may be done', () => {
  const isDialled = ['+3851555', '*21*5550177', '112'].map((number) => {
    push('onProtocolAction', { type: 'dial', number })
    expect(store.state.clickToDialNumber).toBe(number)
    return store.state.isClickToDialConfirmed
  })
  expect(isDialled).toEqual([true, false, false])

  const callSession = (uid: string, incall: boolean, onHold = false) => ({
    call: { uid, connectedNum: '' },
    incall,
    softphone_options: { softphone: true, onHold },
  })
  registerEngine('callManager', {
    callSessions: [callSession('ringing', false), callSession('held', true, true), callSession('c1', true)],
  } as unknown as CallManager)
  push('onProtocolAction', { type: 'pauserec' })
  commit('SET_ENHANCED_SERVICES', ['inst_rec'])
  push('onProtocolAction', { type: 'pauserec' })
  push('onProtocolAction', { type: 'resumerec' })
  expect(commands).toEqual([
    ['call-record', 'c1', 2],
    ['call-record', 'c1', 3],
  ])
})

test('what is written in a wrap-up goes to the PBX when the computer shuts down', () => {
  const { keepUnfinished } = fakeEngine('contactCentre')
  const call = { uid: 'c1', cdr_uid: 'cdr-1' }
  const callSessions = [{ call, wrapup: true, softphone_options: {} }]
  registerEngine('callManager', { callSessions } as unknown as CallManager)
  push('onAppQuit')
  expect(keepUnfinished).toHaveBeenCalledWith('cdr-1')
})

test('only the user closes a sign-in at a provider, but anybody one at an integration', () => {
  const handleWindowClosed = vi.fn()
  registerEngine('integrations', { handleWindowClosed } as unknown as Integrations)
  const send = vi.spyOn(loginActor, 'send')
  push('onChildWindowClose', 'sso-login')
  push('onChildWindowClose', 'crm-login-popup')
  expect(send).not.toHaveBeenCalled()
  push('onChildWindowCloseOnUserIntent', 'sso-login')
  expect(send).toHaveBeenCalledWith({ type: 'LOGIN.SSO_PROVIDER_AUTH_CANCELED' })
  push('onChildWindowClose', 'crm-login-popup-hubline')
  push('onChildWindowCloseOnUserIntent', 'crm-login-popup-saltor')
  expect(handleWindowClosed.mock.calls).toEqual([['hubline'], ['saltor']])
})

test('marking all threads as read counts them down, also one without a message', async () => {
  const threads = [
    { id: 't1', unread: 2 },
    { id: 't2', unread: 0 },
    { id: 't3', unread: 5 },
  ]
  vi.spyOn(DatabaseServiceFactory, 'get').mockReturnValue({
    getAll: () => Promise.resolve(threads),
    getFromThread: (id: string) => Promise.resolve(id === 't1' ? [{ id: 'm1' }] : []),
  } as unknown as ReturnType<typeof DatabaseServiceFactory.get>)
  const messageSendSeen = vi.fn()
  registerEngine('chat', { messageSendSeen } as Partial<ChatEngine> as ChatEngine)
  push('onMarkThreadsAsRead')
  await vi.waitFor(() => expect(messageSendSeen.mock.calls).toEqual([[{ id: 'm1' }, false, 't1']]))
})
