// Puts the brand of the signed-in user's PBX on the page.
import { BrandEdition, Branding } from '#ui/about/branding.ts'
import { desktopAPI } from '#ui/foundation/desktop.ts'
import type { SoftBrand } from '#ui/foundation/store/rootState.ts'
import { dispatch } from '#ui/foundation/store/store.ts'
import { engine } from '#ui/session/engines/engines.ts'
import type { LoginReplyRecord } from '#ui/session/login.wire.ts'

export async function applyBrand({ license = '', tenant_code = '' }: LoginReplyRecord): Promise<void> {
  if (Branding.APP_EDITION === BrandEdition.TROVANIC) {
    const host = (await desktopAPI?.getCustomQelmServerHost()) ?? ''
    const softBrand = await getSoftBrand(license, tenant_code, host)
    Branding.APP_NAME = softBrand?.appName || softBrand?.companyName || Branding.APP_NAME
    await dispatch('setSoftBrand', softBrand)
  }
  document.title = Branding.APP_NAME
}

/** What the reseller or tenant calls the product; null when there is nothing or it can't be had. */
export async function getSoftBrand(
  license: string,
  tenantCode: string,
  customQelmServerUrl: string,
): Promise<SoftBrand | null> {
  const source = license ? engine('branding') : undefined
  const record = await source?.download(license, tenantCode, { host: customQelmServerUrl })
  return source && record?.enabled ? source.constructFromJSONObject(record.softbrand ?? {}) : null
}
