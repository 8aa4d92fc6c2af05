// What the user does at the sign-in beyond a single event of the login machine.
import { onScopeDispose } from 'vue'
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { dispatch, store } from '#ui/state/store.ts'
import { loginActor } from '#ui/login/engine/loginActor.ts'
import { endSession, endWindows } from '#ui/session/end/sessionEnd.ts'
import { hashAgentPIN } from '#ui/session/identity/deviceIdentity.ts'
import { allowSignIn, setDontReconnect } from '#ui/session/identity/reconnect.ts'
import { NetworkEvents, networkMonitor } from '#ui/session/link/networkMonitor.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'

interface Credentials {
  email: string
  password: string
}

export interface EmailLogin extends Credentials {
  agentNumber: string
  /** As it was typed. */
  agentPin: string
}

export async function signInByEmail({ agentPin, ...login }: EmailLogin): Promise<void> {
  await useCredentials(login)
  const hashed = await hashAgentPIN(agentPin)
  loginActor.send({ type: 'LOGIN.SUBMIT', ...login, agentPin: hashed, remember: false, edition: null })
}

/** Asks for another edition. Which ones there are is told only to whoever can sign in. */
export async function changeEdition(login: Credentials): Promise<void> {
  await useCredentials(login)
  loginActor.send({ type: 'EDITION.CHANGE' })
}

/** Stores the credentials, which the next login sends. */
async function useCredentials({ email, password }: Credentials): Promise<void> {
  allowSignIn()
  // The form takes both when it hears of the address.
  await dispatch('socket/storeUserPassword', password)
  await dispatch('socket/storeUserEmail', email)
}

/** While the sign-in view is open, the program signs in by itself where it can. */
export function useAutomaticSignIn(): void {
  loginActor.send({ type: 'VIEW.OPENED' })
  const ends = [
    networkMonitor.emitter.on(NetworkEvents.ONLINE, () => loginActor.send({ type: 'NETWORK.ONLINE' })),
    emitter.on('clear-auth-err', () => loginActor.send({ type: 'ERROR.CLEAR' })),
    () => loginActor.send({ type: 'VIEW.CLOSED' }),
  ]
  onScopeDispose(() => ends.forEach((end) => end()))
}

/** The user cancels a sign-in, also one that the program makes by itself. */
export function cancelLogin(): void {
  setDontReconnect()
  endWindows()
  // The server may have accepted the login a moment ago.
  if (store.getters.isUserAuthenticated) {
    endSession()
    loginActor.send({ type: 'ERROR.CLEAR' })
  }
  loginActor.send({ type: 'BACK' })
}

export function cancelSsoLogin(): void {
  loginActor.send({ type: 'LOGIN.SSO_PROVIDER_AUTH_CANCELED' })
  desktopAPI?.closeChildWindows()
}
