import { expect, test, vi } from 'vitest'
import { handleProtocolUrl, registerProtocols } from '#host/main/links/protocolActions.ts'
import { state } from '#host/main/state.ts'

const { app } = vi.hoisted(() => ({ app: { isPackaged: true, setAsDefaultProtocolClient: vi.fn() } }))
vi.mock('electron', () => ({ app }))

test('the number that started the program waits for the sign-in, until the user clicks another', () => {
  handleProtocolUrl('tel:101')
  state.isPageReady = true
  for (const link of ['varnok:pauserec', 'tel:nobody']) handleProtocolUrl(link)
  expect(state.pendingProtocolAction).toEqual({ type: 'dial', number: '101' })
  handleProtocolUrl('tel:102')
  expect(state.pendingProtocolAction).toBeUndefined()
})

test.each([
  ['linux', true, true],
  ['linux', false, false],
  ['darwin', false, false],
  ['win32', false, true],
])('on %s, links are taken by the first version %s: %s', (platform, isFirstVersion, takes) => {
  vi.stubGlobal('process', { ...process, platform })
  app.setAsDefaultProtocolClient.mockClear()
  registerProtocols({ isFirstVersion })
  expect(app.setAsDefaultProtocolClient.mock.calls.length > 0).toBe(takes)
  vi.unstubAllGlobals()
})
