// The one running login machine of the page. It is restored and started when this module loads, before any view.
import { createActor, type InspectionEvent } from 'xstate'
import { logger, LogLevel } from '#ui/foundation/logger.ts'
import type { LoginState } from '#ui/session/login/loginEvents.ts'
import { loginMachine } from '#ui/session/login/loginMachine.ts'
import { getPersistedSnapshot, migrateLegacyAccounts, persist } from '#ui/session/login/loginPersistence.ts'
import { TokenStorageService } from '#ui/session/login/tokenStorageService.ts'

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
  else if (state !== 'firstTimeLogin' && canSignIn) loginActor.send({ type: 'LOGIN.AUTH_TOKEN' })
}

function inspect(inspection: InspectionEvent): void {
  // The first of these comes when the actor exists.
  if (inspection.type !== '@xstate.event' && inspection.type !== '@xstate.snapshot') return
  if (!logger.app.isEnabled(LogLevel.DEBUG) || inspection.actorRef !== loginActor) return
  if (inspection.type === '@xstate.event')
    logger.app.debug(`[LOGIN] | ← Event: ${inspection.event.type}`, withoutCredentials(inspection.event))
  else if ('value' in inspection.snapshot)
    logger.app.debug(`[LOGIN] | → State: ${String(inspection.snapshot.value)}`)
}

const credentials: readonly string[] = ['password', 'newPassword', 'otp', 'agentPin', 'pin']

/** A copy for the log, wherever in the event a credential stands. */
function withoutCredentials(event: object): Record<string, unknown> {
  const text = JSON.stringify(event, (name, value: unknown) =>
    credentials.includes(name) && value ? '**Content hidden**' : value,
  )
  return JSON.parse(text) as Record<string, unknown>
}
