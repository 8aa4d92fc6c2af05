// The addresses of the service for CRMs.
import { CRM_PATH, crmServicePath, ICONS_PATH } from '#ui/crm/crm.wire.ts'
import { buildWebUrl } from '#ui/foundation/signIn/hosts.ts'
import { store } from '#ui/state/store.ts'

/** Encodes a name as one segment of a path. Dots alone are refused: they would lead upwards, however they are encoded. */
function segment(name: string): string {
  if (/^\.{0,2}$/.test(name)) throw new Error(`"${name}" can't be part of a path`)
  return encodeURIComponent(name)
}

/** A path below the REST API's root. Each name is one segment, whatever it holds. */
export const servicePath = (tenantCode: string, names: readonly string[]): string =>
  crmServicePath(segment(tenantCode)) + names.map(segment).join('/')

export const getIntegrationLogoURL = (integrationId: string): string =>
  buildWebUrl(
    store.state.socket.serverIp,
    `${CRM_PATH}${ICONS_PATH}/${encodeURIComponent(integrationId)}.webp`,
  )
