// What a browser keeps of a sign-in for the next time its page is loaded.
import '#ui/testing/page.ts'
import '#ui/testing/store.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { applyAuthResponse } from '#ui/session/handshake/signInCompletion.ts'
import { TokenStorageService } from '#ui/session/identity/tokenStorageService.ts'
import { NetworkEvents, networkMonitor } from '#ui/session/link/networkMonitor.ts'
import type { LoginReplyRecord } from '#ui/session/login.wire.ts'
import { AuthService } from '#ui/session/rest/authService.ts'
import { startRestSession } from '#ui/session/rest/restSession.ts'
import { registerEngine } from '#ui/state/engines/engines.ts'
import type { Engines } from '#ui/state/engines/ports.ts'
import { dispatch } from '#ui/state/store.ts'

/**
 * Accepts a login with this token. The session doesn't begin, since the test has no database, but its tokens are stored
 * before that.
 */
const accept = (token: string) =>
  applyAuthResponse({ token, chat_user_id: 'nora' } as LoginReplyRecord).catch(() => undefined)

test('the first token signs nobody in before the typed password has opened the REST API, too', async () => {
  registerEngine('login', {
    getSnapshot: () => ({ context: { loginMethod: 'password' } }),
  } as unknown as Engines['login'])
  await dispatch('socket/storeUserEmail', 'nora@larkfield.test')
  await dispatch('socket/storeUserPassword', 'larkfield')
  await accept('first')
  const fetch = vi.fn<() => Promise<Response>>().mockRejectedValue(new TypeError('Failed to fetch'))
  vi.stubGlobal('fetch', fetch)
  const { loginEnded, stop } = startRestSession(new AuthService())
  onTestFinished(stop)
  await vi.waitFor(() => expect(fetch).toHaveBeenCalledOnce())
  // A page that is loaded anew now would have no password for the REST API.
  expect(TokenStorageService.getProxyToken()).toBeNull()
  fetch.mockResolvedValue(new Response('', { status: 404 }))
  await vi.waitFor(() => {
    networkMonitor.emitter.emit(NetworkEvents.ONLINE)
    expect(fetch).toHaveBeenCalledTimes(2)
  })
  await loginEnded
  expect(TokenStorageService.getProxyToken()).toBe('first')
  // Once a token is stored, the next one replaces it at once.
  await accept('second')
  expect(TokenStorageService.getProxyToken()).toBe('second')
})
