// The brand edition of the running program. The desktop program is built for one; the browser edition learns it from
// the PBX that it signs in to.
import { shallowReactive } from 'vue'
import { build } from '#host/brand/build.ts'
import { BrandEdition, maker, oemList, type BrandData } from '#host/brand/oemList.ts'
import { isDesktop } from '#ui/foundation/desktop.ts'

export { BrandEdition, maker }

/** The maker's own editions. */
export const PELMO_EDITIONS: readonly number[] = [BrandEdition.VARNOK, BrandEdition.STAFF]

const findEditionByBrandName = (brand: string): number | null =>
  oemList.find(({ assetName }) => assetName === brand)?.edition ?? null

/** A partner's row of the edition table; undefined for the maker's own and the soft-branded edition. */
export const findPartner = (edition: number | null): BrandData | undefined =>
  edition !== null && edition > BrandEdition.TROVANIC
    ? oemList.find((row) => row.edition === edition)
    : undefined

/** The picture of the edition's logo; null while the edition isn't known, and for one that no build is made for. */
export function findLogo(edition: number | null): string | null {
  if (edition !== null && PELMO_EDITIONS.includes(edition)) return '/logo.svg'
  if (edition === BrandEdition.TROVANIC) return '/trovanic.svg'
  const partner = findPartner(edition)
  return partner ? `/brands/${partner.assetName}.svg` : null
}

function getBrandEditionIconName(edition: number | null): string {
  if (edition === BrandEdition.VARNOK_MEETING) return 'meeting.ico'
  const row = oemList.find((brand) => brand.edition === edition && !PELMO_EDITIONS.includes(edition))
  return `${row?.assetName ?? 'varnok'}.ico`
}

export const isBrandEdition = (value: unknown): value is number =>
  Object.values<unknown>(BrandEdition).includes(value)

/** The host's pop-up windows have a bridge of their own. */
const isHosted = isDesktop || 'customWindowAPI' in globalThis
const builtFor = isHosted ? findEditionByBrandName(build.brand) : null

export const Branding = shallowReactive({
  /** The product's name, as every text and title shows it. */
  APP_NAME: oemList.find(({ edition }) => edition === builtFor)?.appName ?? 'Varnok Zave',
  /** Null until the browser edition has learnt it. */
  APP_EDITION: builtFor,
})

export function applyEditionIcon(): void {
  const icon = document.querySelector<HTMLLinkElement>('link[rel=icon]')
  if (icon) icon.href = `/${getBrandEditionIconName(Branding.APP_EDITION)}`
}

/** The colour stands in a variable of its own, so that a tenant's style sheet takes precedence. */
export function applyEditionColour(): void {
  document.documentElement.style.setProperty(
    '--edition-accent',
    findPartner(Branding.APP_EDITION)?.accent ?? '',
  )
}
