// `npm run package -- [--brand kvel] [--kind nsis|msi|msix]`: the installer for this machine's system, into
// dist/packages/. The kind counts on Windows only.
import { parseArgs } from 'node:util'
import { build } from 'electron-builder'
import { findBrand } from '../build/brand.ts'
import { packagerConfig, windowsKinds, type WindowsKind } from '../build/packagerConfig.ts'

const { values } = parseArgs({
  options: { brand: { type: 'string' }, kind: { type: 'string', default: 'nsis' } },
})
if (!Object.hasOwn(windowsKinds, values.kind))
  throw new Error(`No kind "${values.kind}". There are: ${Object.keys(windowsKinds).join(', ')}`)
const brand = findBrand(process.env.BRAND || values.brand)
const config = packagerConfig(brand, values.kind as WindowsKind, process.env.BRAND_EULA)

Object.assign(process.env, {
  BRAND: brand.assetName,
  VARNOK_BUILD_IS_MSI_BUILD: String(process.platform === 'win32' && values.kind === 'msi'),
  VARNOK_RELEASE: '1',
})
// Only now: it reads its settings from the environment as it loads.
const { buildAll } = await import('#scripts/build.ts')
await buildAll()
await build({ config, publish: 'never' })
