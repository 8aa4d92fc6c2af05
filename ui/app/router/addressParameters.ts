// What an address may bring along: the outcome of a single sign-on, and a number that was clicked in a browser.
import type { LocationQuery, RouteLocationNormalized, RouteLocationRaw } from 'vue-router'
import { handleNewTabAfterForward } from '#ui/clickToDial/engine/forwardedNotice.ts'
import { offerToOpenTabs } from '#ui/clickToDial/engine/handOver.ts'
import { handleRecordingCommand } from '#ui/clickToDial/engine/links.ts'
import { logger } from '#ui/foundation/logger.ts'
import { SSO_URL_PARAMS } from '#ui/login/engine/ssoStart.ts'
import { RouteNames } from '#ui/state/routes/routeNames.ts'
import { dispatch, store } from '#ui/state/store.ts'
import { engine } from '#ui/state/engines/engines.ts'

const CLICK_TO_DIAL_PROTOCOL = 'web+varnok://'

function stripSsoParamsFromQuery(query: LocationQuery): LocationQuery {
  return Object.fromEntries(Object.entries(query).filter(([key]) => !SSO_URL_PARAMS.includes(key)))
}

/** The address without what a single sign-on left in it: neither the log nor a return address may hold its token. */
export function buildPathWithoutSsoParams(path: string, query: LocationQuery): string {
  const parameters = new URLSearchParams()
  for (const [key, values] of Object.entries(stripSsoParamsFromQuery(query)))
    for (const value of [values].flat()) if (value !== null) parameters.append(key, value)
  return parameters.size ? `${path}?${parameters.toString()}` : path
}

/** Takes the parameters up; gives the address to go on to when the user should not see them. */
export async function handleSsoAndClickToDial(
  to: RouteLocationNormalized,
): Promise<RouteLocationRaw | undefined> {
  const number = [to.query.clickToDialNumber].flat()[0]
  if (number && to.matched.some(({ name }) => name === RouteNames.HOME_VOICE))
    takeNumber(number.replace(CLICK_TO_DIAL_PROTOCOL, ''))

  const page = new URL(location.href)
  const isSignIn = to.path.startsWith('/login')
  if (isSignIn && SSO_URL_PARAMS.some((key) => page.searchParams.has(key))) {
    await engine('singleSignOn').processSsoLoginParams(page.searchParams)
    history.replaceState(history.state, '', page.origin + page.pathname)
  }
  // The router would write them into the address again.
  const isTakenUp = isSignIn || store.getters.isUserAuthenticated
  if (!isTakenUp || !SSO_URL_PARAMS.some((key) => key in to.query)) return undefined
  return { path: to.path, query: stripSsoParamsFromQuery(to.query), replace: true }
}

function takeNumber(number: string): void {
  if (!handleRecordingCommand(number)) void attemptClickToDialForward(number)
}

/** Another tab that has the program open dials the number; without one, this one does. */
async function attemptClickToDialForward(number: string): Promise<void> {
  const taker = await offerToOpenTabs(number).catch((error: unknown) => {
    logger.app.warn('The number could not be offered to other tabs', { error: String(error) })
    return undefined
  })
  if (taker) handleNewTabAfterForward()
  else await dispatch('setClickToDialNumber', number)
}
