// Navigation for code that the router itself is built on: the store sends users to screens by name.
import type { RouteLocationNormalizedLoaded, RouteLocationRaw, Router } from 'vue-router'
import { logger } from '#ui/foundation/logger.ts'

type NamedLocation = Extract<RouteLocationRaw, { name?: unknown }>

/** The page's router. The small windows have none. */
let router: Pick<Router, 'push' | 'currentRoute' | 'hasRoute'> | undefined

export function bindRouter(ofPage: typeof router): void {
  router = ofPage
}

export function currentRoute(): RouteLocationNormalizedLoaded | undefined {
  return router?.currentRoute.value
}

/** Whether this program has the screen: nothing offers one that it hasn't. */
export function hasRoute(name: NonNullable<NamedLocation['name']>): boolean {
  return router?.hasRoute(name) ?? false
}

/** Opens a screen. One that this program doesn't have leaves the user where they are. */
export async function openRoute(location: NamedLocation): Promise<void> {
  if (!router || !location.name) return
  if (router.hasRoute(location.name)) await router.push(location)
  else logger.app.info('No such screen', { route: location.name })
}

let loggingOut = false

/** While a sign-out is under way, the sign-in page doesn't remember where the user was. */
export function setLoggingOut(isUnderWay: boolean): void {
  loggingOut = isUnderWay
}

export const isLoggingOut = (): boolean => loggingOut
