// What the login machine does outside itself. Loaded when a sign-in first needs it.
import { commit } from '#ui/foundation/store/store.ts'
import { RouteNames } from '#ui/foundation/router/routeNames.ts'
import { router } from '#ui/foundation/router/router.ts'
import { signOut } from '#ui/session/login/signIn.ts'
import { rememberSsoStart, type SsoStart } from '#ui/session/login/ssoStart.ts'
import { SocketState } from '#ui/session/socket.ts'

export { Auth } from '#ui/session/login/auth.ts'

/** The link counts as connected again, so that the view shows and not the progress of the sign-in. */
export async function navigateToFirstTimeLogin(): Promise<void> {
  const { redirect } = router.currentRoute.value.query
  await router.replace({ name: RouteNames.LOGIN_FIRST_TIME, query: { redirect } })
  commit('socket/SET_SOCKET_STATE', SocketState.CONNECTED)
}

export function openIdentityProvider({ url, ...start }: SsoStart & { url: string }): void {
  rememberSsoStart(start)
  globalThis.open(url)
}

export function endSession(): void {
  void signOut()
}
