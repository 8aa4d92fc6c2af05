// `npx node scripts/drawBrands.ts` makes from each brand's logo what can't be a vector picture: its page icon, the icon of
// its desktop program, and the pictures of its package for Microsoft's store.
import { globSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { chromium } from 'playwright-core'
import { findBrowser } from '#electron-local/browser.ts'
import { oemList } from '#host/brand/oemList.ts'

const PAGE_ICON_PX = 32
/** The smallest icon that the packager takes. */
const APP_ICON_PX = 512
/** The store's pictures, by the names that the packager looks for. For a missing one it would take its own sample. */
const storePictures = {
  StoreLogo: [50, 50],
  Square44x44Logo: [44, 44],
  Square150x150Logo: [150, 150],
  Wide310x150Logo: [310, 150],
} as const

process.chdir(join(import.meta.dirname, '..'))
const logos = new Map([
  ['varnok', 'ui/public/logo.svg'],
  ['trovanic', 'ui/public/trovanic.svg'],
  ...globSync('ui/public/brands/*.svg').map((file): [string, string] => [basename(file, '.svg'), file]),
])

const browser = await chromium.launch({ executablePath: findBrowser() ?? '' })
const page = await browser.newPage()

async function draw(file: string, width: number, height = width): Promise<Buffer> {
  await page.setViewportSize({ width, height })
  await page.setContent(
    `<style>svg { position: fixed; inset: 0; width: 100%; height: 100% }</style>${readFileSync(file, 'utf8')}`,
  )
  return page.screenshot({ omitBackground: true })
}

/** An icon file may hold a PNG as it is, behind a directory of one entry. */
function asIco(png: Buffer): Buffer {
  const head = Buffer.from([0, 0, 1, 0, 1, 0, PAGE_ICON_PX, PAGE_ICON_PX, 0, 0, 1, 0, 32, 0])
  const place = Buffer.alloc(8)
  place.writeUInt32LE(png.length)
  place.writeUInt32LE(head.length + place.length, 4)
  return Buffer.concat([head, place, png])
}

for (const [brand, file] of logos) {
  writeFileSync(`ui/public/${brand}.ico`, asIco(await draw(file, PAGE_ICON_PX)))
  if (oemList.some(({ assetName, msix }) => assetName === brand && msix)) {
    mkdirSync(`resources/${brand}/appx`, { recursive: true })
    for (const [name, [width, height]] of Object.entries(storePictures))
      writeFileSync(`resources/${brand}/appx/${name}.png`, await draw(file, width, height))
  }
  if (brand === 'varnok' || !oemList.some(({ assetName }) => assetName === brand)) continue
  mkdirSync(`resources/${brand}/app`, { recursive: true })
  writeFileSync(`resources/${brand}/app/app.png`, await draw(file, APP_ICON_PX))
}
await browser.close()
