// What the login machine does outside itself. Loaded when a sign-in first needs it.
import { EnvironmentManager } from '#ui/foundation/system/environment.ts'
import { currentRoute, openRoute } from '#ui/state/routes/navigation.ts'
import { RouteNames } from '#ui/state/routes/routeNames.ts'
import { commit, dispatch } from '#ui/state/store.ts'
import { rememberSsoStart, type SsoStart } from '#ui/login/engine/ssoStart.ts'
import { SocketState } from '#ui/state/session/socket.ts'

export { Auth } from '#ui/login/engine/auth.ts'
export { prepare } from '#ui/login/engine/preparation.ts'
export { welcome } from '#ui/login/engine/welcome.ts'
export { logout } from '#ui/session/end/logout.ts'

/**
 * Opens the view for a first password. The link counts as connected again, so that the view shows and not the progress
 * of the sign-in.
 */
export async function navigateToFirstTimeLogin(): Promise<void> {
  await dispatch('setAllowedToFirstTimeLoginRoute', true)
  await openRoute({ name: RouteNames.LOGIN_FIRST_TIME, query: keptQuery() })
  commit('socket/SET_SOCKET_STATE', SocketState.CONNECTED)
}

/** Where the user wanted to go before the sign-in. */
function keptQuery(): { redirect?: string } {
  const { redirect } = currentRoute()?.query ?? {}
  return typeof redirect === 'string' ? { redirect } : {}
}

export function openIdentityProvider({ url, ...start }: SsoStart & { url: string }): void {
  rememberSsoStart(start)
  EnvironmentManager.getInstance().ssoSignInWithProvider(url)
}
