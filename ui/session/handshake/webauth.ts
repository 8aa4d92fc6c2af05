// What this client says about itself in every login.
import { BrandEdition, Branding, PELMO_EDITIONS } from '#ui/foundation/look/branding.ts'
import { isDesktop } from '#ui/foundation/desktop.ts'
import type { ClientIdentity } from '#ui/session/login.wire.ts'

export const webauth: ClientIdentity = {
  client_name: buildClientName(),
  client_type: isDesktop ? 'varnok2' : 'varnok_web',
  app_type: isDesktop ? 'varnok_electron' : 'varnok_web',
  varnok_type: null,
  internal_version: 9,
  browser_info: navigator.userAgent,
  use_token: true,
}

/** The program's name as colleagues see it in the list of the devices on which somebody is signed in. */
function buildClientName(): string {
  const kind = isDesktop ? 'Desktop' : 'Web'
  return Branding.APP_NAME.endsWith(` ${kind}`) ? Branding.APP_NAME : `${Branding.APP_NAME} ${kind}`
}

/** Called when the product's name has become known. */
export function updateClientName(): void {
  webauth.client_name = buildClientName()
}

export function setVarnokTypeAndEdition(edition: number): void {
  // The desktop program has its edition from the host.
  if (!isDesktop) Branding.APP_EDITION = edition
  if (PELMO_EDITIONS.includes(edition)) webauth.varnok_type = 0
  else webauth.varnok_type = edition === BrandEdition.TROVANIC ? 1 : 2
}
