// The windows in which users sign in elsewhere: at a provider of single sign-on, or at customer-relations software.
import { CRM_LOGIN_POPUP_NAME, SSO_FRAME_NAME } from '#ui/foundation/system/environment.ts'
import { engine, isLoaded } from '#ui/state/engines/engines.ts'
import { loginActor } from '#ui/login/engine/loginActor.ts'

/** `url` is the whole address that the provider sent the user back to. */
export function takeSsoCallback(url: string): void {
  engine('singleSignOn').processSsoLoginParams(new URL(url).searchParams)
}

export function childWindowClosed(windowName: string): void {
  if (windowName.startsWith(CRM_LOGIN_POPUP_NAME)) handleCRMPopupWindowClosed(windowName)
}

export function childWindowClosedByUser(windowName: string): void {
  childWindowClosed(windowName)
  handleSSOPopupWindowClosed(windowName)
}

/** The integration's name follows the window's, after a dash. */
function handleCRMPopupWindowClosed(windowName: string): void {
  const integrationName = windowName.slice(CRM_LOGIN_POPUP_NAME.length + 1)
  // The window may outlive a reload of the page, which then has no engines yet.
  if (integrationName && isLoaded('integrations')) engine('integrations').handleWindowClosed(integrationName)
}

function handleSSOPopupWindowClosed(windowName: string): void {
  if (windowName === SSO_FRAME_NAME) loginActor.send({ type: 'LOGIN.SSO_PROVIDER_AUTH_CANCELED' })
}
