// @vitest-environment happy-dom
// Signing in from the desktop program over the local PBX's real TLS and WebSocket, and what users are told when
// it fails.
import '#ui/testing/desktopPage.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { startSandbox } from '#sandbox/index.ts'
import type { Fault } from '#sandbox/server/faults.ts'
import type { Sandbox } from '#sandbox/types.ts'
import { store } from '#ui/foundation/store/store.ts'
import { CvproxyManager } from '#ui/session/cvproxyManager.ts'
import { cancelSignIn, signIn, signInState, signOut } from '#ui/session/login/signIn.ts'

let sandbox: Sandbox
const nora = { email: 'nora@larkfield.test', password: 'larkfield', host: '' }
const signedIn = () => store.getters.isUserAuthenticated

beforeEach(async () => {
  sandbox = await startSandbox()
  vi.stubGlobal(
    'WebSocket',
    class extends WebSocket {
      constructor(address: string) {
        const { hostname, pathname } = new URL(address)
        const port = hostname.endsWith('larkfield.test') ? sandbox.port : 1
        super(`wss://127.0.0.1:${port}${pathname}`, { ca: sandbox.certificate })
      }
    },
  )
})
afterEach(async () => {
  await signOut()
  await sandbox.close()
})

test('a sign-in ends with the user known, a sign-out with nothing left of them', async () => {
  await signIn(nora)
  expect(signInState).toEqual({ progress: null, error: null })
  await vi.waitFor(() => expect(store.state.currentUser.name).toBe('Nora Lindqvist'))
  expect(CvproxyManager.currentUserExt).toBe('101')

  await signOut()
  expect(signedIn()).toBe(false)
  expect(store.state.currentUser.user_id).toBe('')
  const { userEmail, userPass, userToken, apiToken, socketState } = store.state.socket
  expect([userEmail, userPass, userToken, apiToken, socketState]).toEqual(['', '', '', '', 'disconnected'])
})

test.each([
  ['a wrong password', { ...nora, password: 'no' }, { key: 'login.wrong-email-or-password' }],
  ['an empty password', { ...nora, password: '' }, { key: 'login.email-password-field-cannot-be-empty' }],
  ['no domain to look at', { ...nora, email: 'nora' }, { key: 'login.email-has-no-domain' }],
])('%s is told in plain words', async (_, credentials, error) => {
  await signIn(credentials)
  expect(signInState).toEqual({ progress: null, error })
  expect([signedIn(), store.state.socket.socketState]).toEqual([false, 'disconnected'])
})

test.each<[string, Fault]>([
  ['holds no cipher text', { kind: 'garble', frame: 'auth', text: '{"action":"auth","webauth":"zz"}' }],
  ['does not decipher', { kind: 'garble', frame: 'auth', text: '{"action":"auth","webauth":"00ff"}' }],
  ['holds a broken nonce', { kind: 'garble', frame: 'get_nonce', text: '{"action":"get_nonce","nonce":7}' }],
])('a login whose answer %s ends at once and signs nobody in', async (_, fault) => {
  sandbox.control.addFault(fault)
  await signIn(nora)
  expect(signInState).toEqual({
    progress: null,
    error: { text: 'The server gave no usable answer. Try again.' },
  })
  expect(signedIn()).toBe(false)
})

test('where no server answers, the domain that was tried is offered for correction', async () => {
  await signIn({ ...nora, email: 'nora@Elsewhere.test' })
  const host = 'elsewhere.test'
  expect(signInState.error).toEqual({ key: 'login.unable-to-connect-to-the-server', host })
  expect(store.state.socket).toMatchObject({ srvFailed: true, srvExtractedHost: host, serverIp: '' })
})

test('an answer to a cancelled sign-in changes nothing, not even for the next one', async () => {
  sandbox.control.addFault({ kind: 'delay', ms: 100, frame: 'auth', times: 1 })
  const first = signIn(nora)
  await vi.waitFor(() => expect(signInState.progress).toBe('authenticating'))
  cancelSignIn()
  expect(signInState).toEqual({ progress: null, error: null })

  await signIn({ ...nora, email: 'priya@larkfield.test' })
  await first
  await new Promise((resolve) => setTimeout(resolve, 150))
  expect(signInState).toEqual({ progress: null, error: null })
  expect(CvproxyManager.currentUserExt).toBe('202')
})

test('a lost link signs the user out and says why', async () => {
  await signIn(nora)
  expect(signedIn()).toBe(true)
  sandbox.control.disconnect(nora.email)
  await vi.waitFor(() => expect(signInState.error).toEqual({ key: 'common.disconnected' }))
  expect(signedIn()).toBe(false)
})
