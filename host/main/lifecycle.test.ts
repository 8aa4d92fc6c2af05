import { spawn } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { endRecording, watchLifecycle } from '#host/main/lifecycle.ts'
import { state } from '#host/main/state.ts'

const { app, autoUpdater } = await vi.hoisted(async () => {
  const { EventEmitter: Emitter } = await import('node:events')
  const members = { isPackaged: true, focus: vi.fn(), quit: vi.fn(), releaseSingleInstanceLock: vi.fn() }
  return { app: Object.assign(new Emitter(), members), autoUpdater: new Emitter() }
})
vi.mock('node:child_process', () => ({ spawn: vi.fn(() => ({ unref: vi.fn() })) }))
vi.mock('electron', () => ({ app, autoUpdater, session: {}, protocol: {} }))

const send = vi.fn()
const askToQuit = () => {
  const event = { preventDefault: vi.fn() }
  app.emit('before-quit', event)
  return event.preventDefault.mock.calls.length === 0
}

beforeEach(() => {
  vi.useFakeTimers()
  app.quit.mockClear()
  app.removeAllListeners()
  watchLifecycle({} as never)
  const window = Object.assign(new EventEmitter(), { isDestroyed: () => false, webContents: { send } })
  Object.assign(state, {
    mainWindow: window,
    appQuitting: false,
    isQuitHeld: false,
    isSystemEnding: false,
    isUserLoggedIn: true,
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.unstubAllEnvs()
})

test('who is signed in has a moment to sign out before the program ends', async () => {
  expect(askToQuit()).toBe(false)
  expect(send).toHaveBeenCalledExactlyOnceWith('onAppQuit')
  await vi.runAllTimersAsync()
  expect(app.quit).toHaveBeenCalledOnce()
  expect(askToQuit()).toBe(true)
})

test('a page that saves a recording is waited for, also after a sign-out, but not for ever', async () => {
  Object.assign(state, { isQuitHeld: true, isUserLoggedIn: false })
  expect(askToQuit()).toBe(false)
  await vi.advanceTimersByTimeAsync(5000)
  expect(app.quit).not.toHaveBeenCalled()
  state.isQuitHeld = false
  await vi.advanceTimersByTimeAsync(100)
  expect(app.quit).toHaveBeenCalledOnce()

  Object.assign(state, { appQuitting: false, isQuitHeld: true })
  askToQuit()
  await vi.advanceTimersByTimeAsync(61_000)
  expect(app.quit).toHaveBeenCalledTimes(2)
})

test('an installer, which would end the program at once, comes after the recording', async () => {
  state.isQuitHeld = true
  let isInstalling = false
  void endRecording().then(() => (isInstalling = true))
  await vi.advanceTimersByTimeAsync(5000)
  expect([send.mock.lastCall, isInstalling]).toEqual([['onAppQuit'], false])
  state.isQuitHeld = false
  await vi.advanceTimersByTimeAsync(100)
  expect(isInstalling).toBe(true)
})

test('the computer shuts down at once', () => {
  state.isSystemEnding = true
  expect(askToQuit()).toBe(true)
  expect(send).toHaveBeenLastCalledWith('onAppQuit')
})

test('on macOS the main window lets an update close it', () => {
  vi.stubGlobal('process', Object.create(process, { platform: { value: 'darwin' } }))
  watchLifecycle({} as never)
  autoUpdater.emit('before-quit-for-update')
  expect(state.appQuitting).toBe(true)
  expect(send).toHaveBeenLastCalledWith('onAppQuit')
})

test('a start that comes while the program ends brings it back, an image from where an update has put it', () => {
  vi.stubEnv('APPIMAGE', '/opt/varnok.AppImage')
  askToQuit()
  app.emit('second-instance', {}, ['varnok', '--profile', '--switch', 'second'], '/', {
    args: ['--profile', 'second'],
  })
  vi.stubEnv('APPIMAGE', '/opt/varnok-2.AppImage')
  expect(spawn).not.toHaveBeenCalled()
  app.emit('quit')
  expect(app.releaseSingleInstanceLock).toHaveBeenCalledOnce()
  expect(spawn).toHaveBeenCalledExactlyOnceWith(
    '/opt/varnok-2.AppImage',
    ['--profile', 'second'],
    expect.objectContaining({ detached: true }),
  )
})
