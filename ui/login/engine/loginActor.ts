// The one running login machine of the page. It is restored and started when this module loads, before any view.
import { createActor } from 'xstate'
import { logger } from '#ui/foundation/logger.ts'
import { TRANSIENT_LOGIN_STATES, type LoginState } from '#ui/login/engine/loginEvents.ts'
import { inspect } from '#ui/login/engine/loginInspector.ts'
import { loginMachine } from '#ui/login/engine/loginMachine.ts'
import { getPersistedSnapshot, migrateLegacyAccounts, persist } from '#ui/login/engine/loginPersistence.ts'
import { TokenStorageService } from '#ui/session/identity/tokenStorageService.ts'

const restored = getPersistedSnapshot()

export const loginActor = createActor(loginMachine, {
  inspect,
  ...(restored && { snapshot: loginMachine.resolveState(restored) }),
})

loginActor.start()
breakOutOfADirtyTransientState()
loginActor.subscribe((snapshot) => {
  const { userAccount, loginMethod, editionsOnlyAuth, authInitiatedFromEditionSelect, errorMessage } =
    snapshot.context
  logger.app.debug('[LOGIN] | Context snapshot', {
    state: snapshot.value,
    loginMethod,
    editionsOnlyAuth,
    authInitiatedFromEditionSelect,
    errorMessage,
    userAccountEmail: userAccount?.email,
    userAccountId: userAccount?.id,
  })
  persist(snapshot)
})
migrateLegacyAccounts((event) => loginActor.send(event))

/**
 * A new page has neither the link nor the typed password of the one before it. A sign-in that was under way starts
 * again where a stored token can go on with it, and is left where none can.
 */
function breakOutOfADirtyTransientState(): void {
  const state: LoginState = loginActor.getSnapshot().value
  const canSignIn = Boolean(TokenStorageService.getSSOToken() || TokenStorageService.getProxyToken())
  if (state === 'idle' || state === 'loggingInWithAnotherAccount' || state === 'resettingPassword') return
  if (state === 'loggedIn') {
    if (!canSignIn) loginActor.send({ type: 'RESET' })
    return
  }
  loginActor.send({ type: 'BACK' })
  if (state === 'selectingEdition') TokenStorageService.setSSOToken('')
  // Who comes back from an identity provider brings a token of their own, which the older one must not forestall.
  else if (TRANSIENT_LOGIN_STATES.includes(state) && canSignIn) loginActor.send({ type: 'LOGIN.AUTH_TOKEN' })
}
