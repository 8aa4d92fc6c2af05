// Single sign-on at an identity provider: which ones the PBX offers, and what comes back from them.
import { isRecord } from '#ui/foundation/checks.ts'
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { logger } from '#ui/foundation/logger.ts'
import { getSSOErrorDescription } from '#ui/foundation/signIn/errorTexts.ts'
import { withoutPiledAccentsInJson } from '#ui/foundation/texts/piledAccents.ts'
import type { SsoProvider } from '#ui/session/identity/accounts.ts'
import { buildWebUrl } from '#ui/foundation/signIn/hosts.ts'
import { loginActor } from '#ui/login/engine/loginActor.ts'
import { allowSignIn, shouldReconnect } from '#ui/session/identity/reconnect.ts'
import { takeSsoStart, SSO_URL_PARAMS } from '#ui/login/engine/ssoStart.ts'
import { TokenStorageService } from '#ui/session/identity/tokenStorageService.ts'

export class NoResponseError extends Error {}

/** Asks a PBX for its providers; an empty list means that it has no single sign-on. */
export async function requestSSOData(
  serverIp: string,
  { signal }: { signal?: AbortSignal } = {},
): Promise<SsoProvider[]> {
  if (!serverIp) throw new Error('Missing server IP')
  let response: Response
  try {
    response = await fetch(buildWebUrl(serverIp, '/sso/enabled'), {
      headers: desktopAPI?.desktopRequestHeaders ?? {},
      ...(signal && { signal }),
    })
  } catch (error) {
    signal?.throwIfAborted()
    throw new NoResponseError('No response received from server while requesting SSO data.', { cause: error })
  }
  if (response.status === 403) {
    logger.app.info('SSO not enabled')
    return []
  }
  if (!response.ok) throw new Error(response.statusText || `Request failed with status ${response.status}`)
  const text = await response.text()
  if (response.status !== 200 || !text) return []
  return readProviders(text)
}

function readProviders(text: string): SsoProvider[] {
  const body: unknown = JSON.parse(withoutPiledAccentsInJson(text))
  const providers = isRecord(body) ? body.providers : undefined
  if (!Array.isArray(providers))
    throw new Error('Invalid SSO response format: "providers" field missing or not an array.')
  return providers.filter(isSsoProvider)
}

function isSsoProvider(value: unknown): value is SsoProvider {
  if (typeof value === 'string') return true
  return isRecord(value) && ['provider', 'label'].every((name) => typeof value[name] === 'string')
}

/**
 * Takes what a provider's return brought. It counts once, and only after a sign-on that was started here: anybody can
 * send a link with a token of theirs, which would sign the user in to their account.
 */
export function processSsoLoginParams(params: URLSearchParams): void {
  const token = params.get('sso_token')
  const code = params.get('error_code')
  if (token === null && code === null) return
  stripSsoParamsFromUrl()
  const start = takeSsoStart()
  if (!start || !shouldReconnect()) {
    logger.app.warn('A single sign-on came back that nobody waits for')
    return
  }
  if (token) {
    allowSignIn()
    TokenStorageService.setSSOToken(token)
    loginActor.send({ type: 'LOGIN.SSO_TOKEN_FETCHED', ...start })
  } else if (token === null) {
    if (code) loginActor.send({ type: 'ERROR', message: getSSOErrorDescription(parseInt(code, 10)) })
    loginActor.send({ type: 'LOGIN.SSO_PROVIDER_AUTH_CANCELED' })
  }
}

/** The token must not stay in the page's address, nor in its history. */
function stripSsoParamsFromUrl(): void {
  const url = new URL(location.href)
  if (!SSO_URL_PARAMS.some((name) => url.searchParams.has(name))) return
  for (const name of SSO_URL_PARAMS) url.searchParams.delete(name)
  history.replaceState(history.state, '', url)
}
