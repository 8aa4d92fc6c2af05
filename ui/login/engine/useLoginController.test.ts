// @vitest-environment happy-dom
// What a sign-in does when the server doesn't play along.
import '#ui/testing/desktopPage.ts'
import { expect, test, vi } from 'vitest'
import { Branding } from '#ui/foundation/branding.ts'
import { dispatch, store } from '#ui/state/store.ts'
import { page } from '#ui/session/testing/connectedPage.ts'
import { TokenStorageService } from '#ui/session/identity/tokenStorageService.ts'

const link = () => store.state.socket.socketState

test('a server that says nothing is given up, with a link that no other login can take', async () => {
  page.sandbox.control.addFault({ kind: 'drop', frame: 'get_nonce' })
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
  await page.signIn()
  await vi.waitFor(() => expect(link()).toBe('authorizing'))
  await vi.advanceTimersByTimeAsync(15_000)
  vi.useRealTimers()
  expect(page.message).toMatch(/no usable answer/)
  expect(link()).toBe('disconnected')
})

test('a server that cannot tell its brand is asked again, and the typed password still counts', async () => {
  const ask = vi.fn<typeof fetch>()
  vi.stubGlobal('fetch', ask)
  ask.mockRejectedValueOnce(new TypeError('offline'))
  ask.mockImplementation(() => Promise.resolve(Response.json({ brand_id: 0 })))
  const { APP_EDITION } = Branding
  Branding.APP_EDITION = null
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
  // For an address there is nothing to look up but the brand.
  await dispatch('socket/setServerIp', '127.0.0.1')
  await page.signIn()
  expect(page.message).toMatch(/does not answer/)
  await vi.advanceTimersByTimeAsync(5000)
  vi.useRealTimers()
  await page.works()
  Branding.APP_EDITION = APP_EDITION
})

test('a trusted device that the server no longer knows is asked for a code again', async () => {
  TokenStorageService.setAuthToken('of a device')
  page.sandbox.control.addFault({
    kind: 'garble',
    frame: 'tfa_auth',
    times: 1,
    text: '{"action":"tfa_auth","error_code":198}',
  })
  await page.signIn()
  await vi.waitFor(() => expect(page.message).toBeTruthy())
  expect(TokenStorageService.getAuthToken()).toBeNull()
  await page.signIn()
  await page.works()
})
