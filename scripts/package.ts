// `npm run package -- [--brand kvel] [--kind nsis|msi|msix] [--electron FOLDER]`: the installer for this machine's system,
// into dist/packages/. The kind counts on Windows only. Electron is downloaded, unless a folder that holds it is given.
import { resolve } from 'node:path'
import { parseArgs } from 'node:util'
import { build } from 'electron-builder'
import { findBrand } from '../build/brand.ts'
import { packagerConfig, windowsKinds, type WindowsKind } from '../build/packagerConfig.ts'
import { lackBeforehand, lackBehind } from '../build/shortcomings.ts'

function giveUp(reason: string): never {
  console.error(`\nNo installer was made. ${reason}`)
  process.exit(1)
}

const { values } = parseArgs({
  options: {
    brand: { type: 'string' },
    kind: { type: 'string', default: 'nsis' },
    electron: { type: 'string' },
  },
})
if (!Object.hasOwn(windowsKinds, values.kind))
  giveUp(`There is no kind "${values.kind}", only: ${Object.keys(windowsKinds).join(', ')}.`)
const brand = findBrand(process.env.BRAND || values.brand)
const lack = lackBeforehand(brand)
if (lack) giveUp(lack)
if (!process.env.BRAND_EULA) console.warn('BRAND_EULA is empty: nobody will be asked to accept an agreement.')
const config = packagerConfig(brand, values.kind as WindowsKind, process.env.BRAND_EULA)

Object.assign(process.env, {
  BRAND: brand.assetName,
  VARNOK_BUILD_IS_MSI_BUILD: String(process.platform === 'win32' && values.kind === 'msi'),
  VARNOK_RELEASE: '1',
})
// The build is imported only here, since it reads its settings from the environment as it loads.
const { buildAll } = await import('#scripts/build.ts')
await buildAll()

let hasElectron = false
try {
  await build({
    config: {
      ...config,
      ...(values.electron && { electronDist: resolve(values.electron) }),
      afterExtract: () => void (hasElectron = true),
    },
    publish: 'never',
  })
} catch (error) {
  const reason = lackBehind(error, hasElectron)
  if (reason) giveUp(reason)
  throw error
}
