// The brand edition of the running program. The desktop program is built for one; the browser edition learns it from
// the PBX that it signs in to.
import { build } from '#host/utils/build.ts'
import { BrandEdition, oemList, type BrandData } from '#host/utils/brand/oemList.ts'
import { isDesktop } from '#ui/foundation/desktop.ts'

export { BrandEdition }

/** The maker's own editions. */
export const PELMO_EDITIONS: readonly number[] = [BrandEdition.VARNOK, BrandEdition.STAFF]

export const findEditionByBrandName = (brand: string): number | null =>
  oemList.find(({ assetName }) => assetName === brand)?.edition ?? null

/** A partner's row of the edition table; undefined for the maker's own and the soft-branded edition. */
export const findPartner = (edition: number): BrandData | undefined =>
  edition > BrandEdition.TROVANIC ? oemList.find((row) => row.edition === edition) : undefined

/** The picture of the edition's logo; null for partners, whose looks come with their own builds. */
export function findLogo(edition: number | null): string | null {
  if (edition === null || PELMO_EDITIONS.includes(edition)) return '/logo.svg'
  return edition === BrandEdition.TROVANIC ? '/trovanic.svg' : null
}

export const isBrandEdition = (value: unknown): value is number =>
  Object.values<unknown>(BrandEdition).includes(value)

export const Branding = {
  /** The product's name, as every text and title shows it. */
  APP_NAME: 'Varnok Zave',
  /** Null until the browser edition has learnt it. */
  APP_EDITION: isDesktop ? findEditionByBrandName(build.brand) : null,
}
