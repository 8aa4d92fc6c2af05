// A desktop page with the session and the sign-in's controller, connected to a local PBX of its own over real TLS and
// WebSocket. The test's file begins with `// @vitest-environment happy-dom`.
import '#ui/testing/desktopPage.ts'
import '#ui/testing/store.ts'
import { afterEach, beforeEach, expect, vi } from 'vitest'
import { effectScope, watch, type EffectScope } from 'vue'
import { WebSocket } from 'ws'
import { startSandbox } from '#sandbox/index.ts'
import type { Sandbox } from '#sandbox/types.ts'
import { BrandEdition, Branding } from '#ui/foundation/look/branding.ts'
import { store } from '#ui/state/store.ts'
import { logout } from '#ui/session/end/logout.ts'
import { registerEngine } from '#ui/state/engines/engines.ts'
import { networkMonitor } from '#ui/session/link/networkMonitor.ts'
import { loginActor } from '#ui/login/engine/loginActor.ts'
import { automaticSignInState } from '#ui/login/engine/loginState.ts'
import { cancelLogin, signInByEmail, useAutomaticSignIn } from '#ui/login/engine/signIn.ts'

registerEngine('login', loginActor)
Object.assign(desktopAPI ?? {}, {
  resolveSrv: () => Promise.resolve([]),
  getMsiConfig: () => Promise.resolve({}),
  sendDuration: () => Promise.resolve(),
})
Branding.APP_EDITION = BrandEdition.VARNOK
networkMonitor.start()

let sandbox: Sandbox
let links = 0

// The sign-in view is there exactly while nobody is signed in.
let view: EffectScope | undefined
watch(
  () => store.getters.isUserAuthenticated,
  (isSignedIn) => {
    view?.stop()
    view = isSignedIn ? undefined : effectScope()
    view?.run(useAutomaticSignIn)
  },
  { immediate: true, flush: 'post' },
)

beforeEach(async () => {
  sandbox = await startSandbox()
  const { port, certificate } = sandbox
  vi.stubGlobal(
    'WebSocket',
    class extends WebSocket {
      constructor(address: string) {
        super(`wss://127.0.0.1:${port}${new URL(address).pathname}`, { ca: certificate })
        links++
      }
    },
  )
})
afterEach(async () => {
  logout()
  await Promise.resolve()
  await sandbox.close()
})

export const nora = { email: 'nora@larkfield.test', password: 'larkfield', agentNumber: '', agentPin: '' }

export const page = {
  get sandbox(): Sandbox {
    return sandbox
  },
  /** How many links were opened so far. */
  get links(): number {
    return links
  },
  get isSignedIn(): boolean {
    return store.getters.isUserAuthenticated
  },
  /** What the sign-in view says. */
  get message(): string {
    return loginActor.getSnapshot().context.errorMessage
  },
  /** The sign-in view says "Reconnecting" in place of its form. */
  get isReconnecting(): boolean {
    return automaticSignInState.value?.matches('awaitingNetwork') ?? false
  },
  /** Signs in as the button of the sign-in form does. */
  signIn: (login = nora) => signInByEmail(login),
  cancel: () => cancelLogin(),
  /** Resolves when the user's data are there: a link that only looks open doesn't count. */
  works: () =>
    vi.waitFor(() =>
      expect([page.isSignedIn, store.state.currentUser.name]).toEqual([true, 'Nora Lindqvist']),
    ),
}
