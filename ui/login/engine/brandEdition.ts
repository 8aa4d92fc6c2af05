// Makes sure that the brand edition is known before a sign-in: from the build, from the PBX, or as last seen there.
import { BrandEdition, Branding, findPartner, isBrandEdition } from '#ui/foundation/look/branding.ts'
import { isRecord } from '#ui/foundation/checks.ts'
import { desktopAPI, isDesktop } from '#ui/foundation/desktop.ts'
import { phrase } from '#ui/foundation/texts/phrases.ts'
import { logger } from '#ui/foundation/logger.ts'
import { pageStorage } from '#ui/foundation/pageStorage.ts'
import { commit, store } from '#ui/state/store.ts'
import { ApiErrorType, getEditionErrorDescription } from '#ui/foundation/signIn/errorTexts.ts'
import { buildWebUrl } from '#ui/foundation/signIn/hosts.ts'
import { loginActor } from '#ui/login/engine/loginActor.ts'
import { setVarnokTypeAndEdition, updateClientName } from '#ui/session/handshake/webauth.ts'

const LOOKUP_TIMEOUT = 10_000

type Lookup = { brandId: number | null } | { errorType: ApiErrorType; details: string }

/** The key of the cached edition, which belongs to the server that it was learnt from. */
function getAppEditionKey(): string | null {
  const { serverIp } = store.state.socket
  return serverIp ? `app-edition-${serverIp}` : null
}

/** Why the last lookup failed, as the login machine was told. */
let reported = ''

let pending: { key: string; result: Promise<boolean> } | null = null

/**
 * Finds out the server's edition. False when there is none to be found; the login machine then has the reason. Calls
 * for one server share one request.
 */
export function setAppEdition(
  serverIp: string = store.state.socket.serverIp,
  appEditionKey: string | null = getAppEditionKey(),
): Promise<boolean> {
  const key = `${serverIp}|${appEditionKey ?? ''}`
  if (pending?.key === key) return pending.result
  const result = resolveAppEdition(serverIp, appEditionKey).finally(() => {
    if (pending?.key === key) pending = null
  })
  pending = { key, result }
  return result
}

async function resolveAppEdition(serverIp: string, storageKey: string | null): Promise<boolean> {
  if (!serverIp || !storageKey) return false
  if (isDesktop && Branding.APP_EDITION !== null) {
    applyEdition(Branding.APP_EDITION, storageKey)
    return true
  }
  const lookup = await getAppEdition(buildWebUrl(serverIp, '/internal-server-info'))
  const brandId = 'brandId' in lookup ? lookup.brandId : null
  const edition = brandId ?? getEditionFromCache(storageKey)
  if (edition !== null) {
    applyEdition(edition, storageKey)
    updateClientName()
    return true
  }
  const message =
    'errorType' in lookup ? getEditionErrorDescription(lookup.errorType) : phrase('login.license-brand-error')
  reported = message
  loginActor.send({ type: 'ERROR', message })
  return false
}

/** Asks a PBX for its brand. Never rejects. */
async function getAppEdition(url: string): Promise<Lookup> {
  let response: Response
  try {
    response = await fetch(url, {
      headers: desktopAPI?.desktopRequestHeaders ?? {},
      signal: AbortSignal.timeout(LOOKUP_TIMEOUT),
    })
  } catch (error) {
    return { errorType: ApiErrorType.NETWORK, details: String(error) }
  }
  try {
    if (!response.ok) return { errorType: ApiErrorType.SERVER, details: await response.text() }
    const body: unknown = await response.json().catch(() => null)
    if (!isRecord(body) || !('brand_id' in body)) return { errorType: ApiErrorType.INVALID_DATA, details: '' }
    return { brandId: typeof body.brand_id === 'number' ? body.brand_id : null }
  } catch (error) {
    logger.app.error('An unexpected error occurred while fetching app edition', { error: String(error) })
    return { errorType: ApiErrorType.UNKNOWN, details: String(error) }
  }
}

function getEditionFromCache(storageKey: string): number | null {
  const edition = parseInt(pageStorage.getItem(storageKey) ?? '', 10)
  return isBrandEdition(edition) ? edition : null
}

/** Before the network has answered, the browser edition looks as it did at this server last time. */
export function applyCachedEdition(): void {
  const key = getAppEditionKey()
  const edition = key && Branding.APP_EDITION === null ? getEditionFromCache(key) : null
  if (key && edition !== null) applyEdition(edition, key)
}

function applyEdition(edition: number, storageKey: string): void {
  pageStorage.setItem(storageKey, String(edition))
  setVarnokTypeAndEdition(edition)
  if (!isDesktop) Branding.APP_NAME = webName(edition)
  commit('socket/SET_APP_NAME', Branding.APP_NAME)
  // Only the message about a failed lookup goes: one about a refused or lost sign-in is still to be read.
  if (reported && loginActor.getSnapshot().context.errorMessage === reported)
    loginActor.send({ type: 'ERROR.CLEAR' })
  reported = ''
}

function webName(edition: number): string {
  if (edition === BrandEdition.TROVANIC) return 'Trovanic Web'
  if (edition === BrandEdition.VARNOK) return 'Varnok Web'
  return findPartner(edition)?.appName ?? Branding.APP_NAME
}
