// The brand that is being packaged, and where its packages go.
import { join } from 'node:path'
import { oemList, type BrandData } from '#host/brand/oemList.ts'

export function findBrand(name = process.env.BRAND || 'varnok'): BrandData {
  const row = oemList.find(({ assetName }) => assetName === name)
  if (!row) throw new Error(`Brand "${name}" not found in oemList`)
  return row
}

export const outputFolderOf = (assetName: string): string =>
  join(import.meta.dirname, '../dist/packages', assetName)
