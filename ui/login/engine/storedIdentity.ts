// What the page could sign in with again, without asking the user.
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { dispatch, store } from '#ui/state/store.ts'
import { hashAgentPIN } from '#ui/session/identity/deviceIdentity.ts'
import { isContactCentreEdition } from '#ui/session/records/edition.ts'
import { loginActor } from '#ui/login/engine/loginActor.ts'
import { shouldReconnect, wasDisplacedByNewerSession } from '#ui/session/identity/reconnect.ts'
import { TokenStorageService } from '#ui/session/identity/tokenStorageService.ts'

/** A sign-in has succeeded on this page, so its credentials may be used again when the link is lost. */
let hadSession = false
loginActor.subscribe(({ value }) => {
  if (value === 'loggedIn') hadSession = true
})

const mayReconnect = () => shouldReconnect() && !wasDisplacedByNewerSession()
export const authToken = () => (mayReconnect() ? TokenStorageService.getProxyToken() : null)
export const ssoToken = () => (mayReconnect() ? TokenStorageService.getSSOToken() : null) || null

/** The e-mail and password of the lost session; null when there are none. */
export function keptCredentials(): { email: string; password: string } | null {
  const email = store.getters['socket/getDecodedUserEmail']
  const password = store.getters['socket/getDecodedUserPassword']
  return hadSession && mayReconnect() && email && password ? { email, password } : null
}

/** The session has ended by itself, and the user hasn't turned to the sign-in yet. */
export const wasInterrupted = (): boolean => hadSession && shouldReconnect()

/** The fields hold what somebody types now, not the credentials of the lost session. */
export function forgetKeptCredentials(): void {
  hadSession = false
}

export const canSignInAgain = (): boolean => (authToken() ?? ssoToken() ?? keptCredentials()) !== null

/** Makes the next login one by the stored token, at the server that gave it, whatever was typed since. */
export async function takeStoredToken(): Promise<void> {
  const token = authToken()
  await dispatch('socket/storeUserToken', token ?? '')
  const host = loginActor.getSnapshot().context.userAccount?.host
  if (host && (token ?? ssoToken())) await dispatch('socket/setServerIp', host)
  await recallAgentPin()
}

/** The PBX wants an agent's PIN with every login, and this page may have been loaded after it was typed. */
async function recallAgentPin(): Promise<void> {
  const account = loginActor.getSnapshot().context.userAccount
  if (!desktopAPI || !account?.id || !isContactCentreEdition(account.edition) || account.agent?.pin) return
  const agentPin = await hashAgentPIN(await desktopAPI.getAccountPin(account.id))
  if (agentPin && loginActor.getSnapshot().context.userAccount?.id === account.id)
    loginActor.send({ type: 'ACCOUNT.UPDATE_AGENT', agentPin })
}
