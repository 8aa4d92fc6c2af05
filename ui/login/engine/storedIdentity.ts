// What the page could sign in with again, without asking the user.
import { store } from '#ui/state/store.ts'
import type { LoginContext } from '#ui/login/engine/loginEvents.ts'
import { shouldReconnect, wasDisplacedByNewerSession } from '#ui/session/identity/reconnect.ts'
import { TokenStorageService } from '#ui/session/identity/tokenStorageService.ts'

type Known = Pick<LoginContext, 'lastSession'>

const mayReconnect = () => shouldReconnect() && !wasDisplacedByNewerSession()
export const authToken = () => (mayReconnect() ? TokenStorageService.getProxyToken() : null)
export const ssoToken = () => (mayReconnect() ? TokenStorageService.getSSOToken() : null) || null

/** The e-mail and password of the lost session; null when there are none. */
export function keptCredentials({ lastSession }: Known): { email: string; password: string } | null {
  if (!lastSession || !mayReconnect()) return null
  const email = store.getters['socket/getDecodedUserEmail']
  const password = store.getters['socket/getDecodedUserPassword']
  return email && password ? { email, password } : null
}

/** Whether the session has ended by itself, and the user hasn't turned to the sign-in yet. */
export const wasInterrupted = ({ lastSession }: Known): boolean => lastSession !== null && shouldReconnect()

export const canSignInAgain = (known: Known): boolean =>
  (authToken() ?? ssoToken() ?? keptCredentials(known)) !== null
