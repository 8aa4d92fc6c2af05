// The brand edition that this build is made for, as the host uses it.
import { oemList, type BrandData } from '#host/brand/oemList.ts'
import { log } from '#host/services/log/log.ts'

export type OemManager = Required<Omit<BrandData, 'accent' | 'windowsSignBrand' | 'msix'>>

/** The name of the program: the product's own until the brand edition is known. */
export const Branding = { APP_NAME: 'Varnok Zave' }

export let oemManagerInstance: OemManager | null = null

export function initializeOemManagerByBrand(brand: string): void {
  const row = oemList.find(({ assetName }) => assetName === brand)
  if (row)
    oemManagerInstance = { saleMail: '', supportMail: '', privacyPolicy: '', documentationPage: '', ...row }
}

export function loadBrandData(brandName: string): BrandData | undefined {
  const row = oemList.find(({ assetName }) => assetName === brandName)
  if (!row) log.error(`Brand "${brandName}" not found in oemList`)
  return row
}
