// Fetches the style sheet with which a tenant of the PBX sets its own colour and logo.
import { TENANT_STYLE_PATH } from '#ui/about/maker.wire.ts'
import { buildWebUrl } from '#ui/foundation/signIn/hosts.ts'
import { logger } from '#ui/foundation/logger.ts'
import { installTenantStyle, startTenantStyleRequest } from '#ui/foundation/look/tenantStyle.ts'

/** Returns at once; a failure leaves the page as it is. */
export function applyCustomBrandingStyle(server: string, tenantCode: string, theme = 'light'): void {
  if (!tenantCode) return
  const file = `branding_qelm_${theme === 'light' ? 'light' : 'dark'}.css`
  const address = buildWebUrl(server, `${TENANT_STYLE_PATH}${encodeURIComponent(tenantCode)}/${file}`)
  const signal = startTenantStyleRequest()
  loadStyle(address, signal).catch((error: unknown) => {
    if (!signal.aborted) logger.app.error('Failed to load branding CSS file', { error: String(error) })
  })
}

async function loadStyle(address: string, signal: AbortSignal): Promise<void> {
  const answer = await fetch(address, { signal })
  if (answer.status === 404) {
    logger.app.info('Custom branding styles not found')
    return
  }
  if (!answer.ok) throw new Error(`The PBX answered ${answer.status}`)
  const css = await answer.text()
  if (css && !signal.aborted) installTenantStyle(withLogo(css))
}

/** A tenant without a logo must not inherit one. */
const withLogo = (css: string) =>
  css.includes('--logo') ? css : css.replace(/:root\s*\{/, '$&\n--logo: "";')
