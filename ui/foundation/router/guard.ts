// Decides before every navigation whether the user may go there, and where to instead.
import type { RouteLocationNormalized, RouteLocationRaw } from 'vue-router'
import { logger } from '#ui/foundation/logger.ts'
import { RouteNames } from '#ui/foundation/router/routeNames.ts'
import { store } from '#ui/foundation/store/store.ts'

declare module 'vue-router' {
  interface RouteMeta {
    /** A signed-in user is needed. */
    requiresAuth?: true
    /** Only for users who are not signed in. */
    guestOnly?: true
  }
}

let loggingOut = false

/** While a sign-out is under way, the sign-in page doesn't remember where the user was. */
export function setLoggingOut(isLoggingOut: boolean): void {
  loggingOut = isLoggingOut
}

export function guard(
  to: RouteLocationNormalized,
  from: RouteLocationNormalized,
): RouteLocationRaw | undefined {
  const paths = { to: to.fullPath, from: from.fullPath }
  logger.app.debug(`Route changed: ${from.fullPath} -> ${to.fullPath}`, paths)

  const signedIn = store.getters.isUserAuthenticated
  if (to.meta.requiresAuth && !signedIn) {
    logger.app.info('Redirecting to Login. User not authenticated.', paths)
    return { name: RouteNames.LOGIN_NORMAL, query: loggingOut ? {} : { redirect: to.fullPath } }
  }
  if (to.meta.guestOnly && signedIn) {
    const { redirect } = to.query
    return typeof redirect === 'string' && redirect.startsWith('/') ? redirect : { name: RouteNames.HOME }
  }
  return undefined
}
