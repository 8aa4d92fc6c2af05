// Puts the brand of the signed-in user's PBX on the page.
import { applyEditionIcon, BrandEdition, Branding } from '#ui/foundation/look/branding.ts'
import { desktopAPI } from '#ui/foundation/desktop.ts'
import type { SoftBrand } from '#ui/state/root/rootState.ts'
import { dispatch } from '#ui/state/store.ts'
import { engine } from '#ui/state/engines/engines.ts'
import { currentLink } from '#ui/session/link/link.ts'
import type { LoginReplyRecord } from '#ui/session/login.wire.ts'

type Customer = Pick<LoginReplyRecord, 'license' | 'tenant_code'>

/** Set while a soft brand names the product: whose brand that is, and what the product was called before. */
let renamed: { by: string; before: string } | null = null

export async function applyBrand(customer: Customer): Promise<void> {
  // The brand that the program knows shows at once, since the main window opens before a soft brand has come.
  document.title = Branding.APP_NAME
  applyEditionIcon()
  if (Branding.APP_EDITION === BrandEdition.TROVANIC) await applySoftBrand(customer)
}

async function applySoftBrand({ license = '', tenant_code = '' }: Customer): Promise<void> {
  const link = currentLink()
  const host = (await desktopAPI?.getCustomQelmServerHost()) ?? ''
  const softBrand = await getSoftBrand(license, tenant_code, host)
  // Meanwhile somebody else may have signed in.
  if (link !== currentLink()) return
  const by = `${license} ${tenant_code}`
  if (renamed && renamed.by !== by) {
    document.title = Branding.APP_NAME = renamed.before
    renamed = null
  }
  const name = softBrand?.appName || softBrand?.companyName
  if (name) {
    renamed ??= { by, before: Branding.APP_NAME }
    if (name !== Branding.APP_NAME) document.title = Branding.APP_NAME = name
  }
  await dispatch('setSoftBrand', softBrand)
}

/** What the reseller or tenant calls the product; null when there is nothing or it can't be had. */
async function getSoftBrand(
  license: string,
  tenantCode: string,
  customQelmServerUrl: string,
): Promise<SoftBrand | null> {
  if (!license) return null
  const source = engine('branding')
  const record = await source.download(license, tenantCode, { host: customQelmServerUrl })
  return record.enabled ? source.constructFromJSONObject(record.softbrand ?? {}) : null
}
