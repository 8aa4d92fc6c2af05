// The tenant's own look, green and with a logo, once the administrator has made one.
import { TENANT_STYLE_PATH } from '#ui/about/maker.wire.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import type { Service } from '#sandbox/services/service.ts'
import { settingsOf } from './configuration.ts'

const FOLDER = `${TENANT_STYLE_PATH}default`
const STYLE = `:root { --brand-accent: #1d7a46; --logo: url("${FOLDER}/logo.svg"); }`
const LOGO = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" width="24" height="24">
  <circle cx="12" cy="12" r="12" fill="#1d7a46"/><path d="M6 17C6 10 10 6 18 6c0 8-4 12-12 11Z" fill="#fff"/></svg>`

export function tenantStyle(pbx: Pbx): Service {
  const file = (text: string, type: string) => () =>
    settingsOf(pbx).hasTenantStyle
      ? new Response(text, { headers: { 'Content-Type': type } })
      : new Response('Not found', { status: 404 })
  return {
    web: {
      [`${FOLDER}/branding_qelm_light.css`]: file(STYLE, 'text/css'),
      [`${FOLDER}/logo.svg`]: file(LOGO, 'image/svg+xml'),
    },
  }
}
