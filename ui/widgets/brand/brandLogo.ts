// Whose logo the main window shows, and where it leads.
import { BrandEdition, findLogo, findPartner, maker } from '#ui/foundation/look/branding.ts'
import { validateURL } from '#ui/foundation/texts/validation.ts'
import type { SoftBrand } from '#ui/state/root/rootState.ts'

/** The address in the "--logo" of a tenant's style sheet, as long as it stays on the PBX. */
export function tenantLogo(variable: string, pbxAddress: string): string | null {
  const path = /^url\(\s*(["']?)(.+?)\1\s*\)$/.exec(variable.trim())?.[2]?.replaceAll('\\', '')
  if (!path || !URL.canParse(path, pbxAddress)) return null
  const address = new URL(path, pbxAddress)
  return address.origin === new URL(pbxAddress).origin ? address.href : null
}

export interface BrandLogo {
  picture: string | null
  company: string
  homePage?: string
}

export function brandLogo(
  edition: number | null,
  softbrand: SoftBrand | null,
  ofTenant: string | null,
): BrandLogo {
  const owner = edition === BrandEdition.VARNOK ? maker : findPartner(edition)
  const homePage = owner?.homePage || softbrand?.companyPage || ''
  return {
    picture: edition === BrandEdition.TROVANIC ? ofTenant : findLogo(edition),
    company: owner?.companyName ?? softbrand?.companyName ?? '',
    ...(validateURL(homePage) && { homePage }),
  }
}
