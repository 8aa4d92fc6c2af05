// @vitest-environment happy-dom
// What belongs to one account stays with it, whatever else is typed, picked or left open meanwhile.
import '#ui/testing/desktopPage.ts'
import { expect, test, vi } from 'vitest'
import { dispatch, store } from '#ui/foundation/store/store.ts'
import { nora, page } from '#ui/session/testing/connectedPage.ts'
import { loginActor } from './loginActor.ts'
import { forgetKeptCredentials } from './storedIdentity.ts'
import { PROXY_TOKEN, TokenStorageService } from './tokenStorageService.ts'

const link = () => store.state.socket.socketState

test('a page that signs in again sends nothing that was typed since', async () => {
  await page.signIn()
  await page.works()
  page.sandbox.control.addFault({ kind: 'refuse', times: 1 })
  page.sandbox.control.disconnect(nora.email)
  await vi.waitFor(() => expect(loginActor.getSnapshot().context.errorMessage).toMatch(/does not answer/))
  await dispatch('socket/storeUserEmail', 'tomasz@larkfield.test')
  await dispatch('socket/storeUserPassword', 'larkfield')
  forgetKeptCredentials()
  await page.works()
})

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

test('the tokens go with the account that they sign in', async () => {
  await page.signIn()
  await page.works()
  const id = loginActor.getSnapshot().context.userAccount?.id ?? ''
  loginActor.send({ type: 'ACCOUNT.REMOVE_SAVED', id: 'somebody else' })
  expect(TokenStorageService.getItem(PROXY_TOKEN)).toBeTruthy()
  loginActor.send({ type: 'ACCOUNT.REMOVE_SAVED', id })
  expect(TokenStorageService.getItem(PROXY_TOKEN)).toBeNull()
})
