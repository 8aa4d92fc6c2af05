// Remembers that this page sent the user to an identity provider, so that only a sign-on that was started here can
// come back. Kept for the tab, since the browser edition leaves the page meanwhile.

const STARTED = 'sso-sign-on-started'

export interface SsoStart {
  /** The user wants another edition of the account. */
  changesEdition: boolean
}

export function rememberSsoStart({ changesEdition }: SsoStart): void {
  sessionStorage.setItem(STARTED, changesEdition ? 'edition' : 'login')
}

export function forgetSsoStart(): void {
  sessionStorage.removeItem(STARTED)
}

/** Counts once; null when no sign-on was started here. */
export function takeSsoStart(): SsoStart | null {
  const started = sessionStorage.getItem(STARTED)
  forgetSsoStart()
  return started === null ? null : { changesEdition: started === 'edition' }
}

/** What an identity provider's return puts into the page's address. */
export const SSO_URL_PARAMS: readonly string[] = ['sso_token', 'error_code']
