// `npx node scripts/drawDesktop.ts` draws the desktop that people share whom the sandbox plays, and the characters that
// are written on it. Both are kept as plain pixels, since the sandbox has nothing that reads pictures.
import { execFileSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import ffmpeg from '@ffmpeg-installer/ffmpeg'
import { chromium } from 'playwright-core'
import { findBrowser } from '#electron-local/browser.ts'
import { CLOCK, GLYPH, GLYPHS, NOTES, SCREEN, STATUS } from '#sandbox/meetings/desktop/measures.ts'

const folder = join(import.meta.dirname, '../sandbox/meetings/desktop')

const frame = (x: number, y: number, width: number, height: number, title: string) => `
  <rect x="${x}" y="${y}" width="${width}" height="${height}" rx="8" fill="#fff"/>
  <path d="M${x} ${y + 36}v-28a8 8 0 0 1 8-8h${width - 16}a8 8 0 0 1 8 8v28z" fill="#e8ecf2"/>
  <text x="${x + 16}" y="${y + 24}" font-size="15" fill="#3a4452">${title}</text>
  <path d="M${x + width - 26} ${y + 12}l12 12m0-12l-12 12" stroke="#3a4452" stroke-width="2"/>`

const bars = [120, 180, 90, 210, 150, 60]
  .map(
    (high, at) => `<rect x="${890 + at * 52}" y="${350 - high}" width="34" height="${high}" fill="#3b7fe6"/>`,
  )
  .join('')

const desktop = `<svg xmlns="http://www.w3.org/2000/svg" width="${SCREEN.width}" height="${SCREEN.height}"
    style="position:fixed;inset:0" font-family="sans-serif">
  <rect width="${SCREEN.width}" height="${SCREEN.height}" fill="#2f5d8a"/>
  <rect y="680" width="${SCREEN.width}" height="40" fill="#e8ecf2"/>
  <rect x="${CLOCK.left - 8}" y="684" width="112" height="32" rx="4" fill="#fff"/>
  <rect x="16" y="690" width="20" height="20" rx="4" fill="#3b7fe6"/>
  ${frame(NOTES.left - 24, 88, NOTES.columns * GLYPH.width + 48, 526, 'Notes')}
  <path d="M${STATUS.left} ${STATUS.top - 8}h${NOTES.columns * GLYPH.width}" stroke="#c8d0da"/>
  ${frame(862, 88, 350, 290, 'Rain at station 12, in mm')}${bars}
</svg>`

const glyphs = Array.from({ length: GLYPHS.count }, (_, at) => {
  const code = GLYPHS.first + at
  return `<text x="0" y="${at * GLYPH.height + 19}">${code === 0x7f ? '' : `&#${code};`}</text>`
})
/** The pointer is black with a white edge. The grey around it is left out when it is drawn on the desktop. */
const pointer = `<g transform="translate(0 ${GLYPHS.count * GLYPH.height})">
  <rect width="${GLYPH.width}" height="${GLYPH.height}" fill="#808080"/>
  <path d="M1 1v16l4-4 3 7 2-1-3-7h5z" fill="#000" stroke="#fff"/></g>`
const characters = `<svg xmlns="http://www.w3.org/2000/svg" width="${GLYPH.width}"
    height="${(GLYPHS.count + 1) * GLYPH.height}" style="position:fixed;inset:0"
    font-family="DejaVu Sans Mono, monospace" font-size="20" fill="#1a1e24" shape-rendering="crispEdges">
  <rect width="100%" height="100%" fill="#fff"/>${glyphs.join('')}${pointer}</svg>`

const browser = await chromium.launch({ executablePath: findBrowser() ?? '' })
const page = await browser.newPage()

/** Gives a picture's pixels: the brightness of each, then two colour values for every block of four. */
async function draw(picture: string, size: { width: number; height: number }): Promise<Buffer> {
  await page.setViewportSize(size)
  await page.setContent(picture)
  const input = await page.screenshot()
  const conversion = '-loglevel error -f png_pipe -i pipe:0 -pix_fmt yuv420p -f rawvideo pipe:1'
  return execFileSync(ffmpeg.path, conversion.split(' '), { input, maxBuffer: 2 ** 24 })
}

const save = (name: string, pixels: Buffer) =>
  writeFileSync(join(folder, `${name}.gz`), gzipSync(pixels, { level: 9 }))

save('desktop.yuv', await draw(desktop, SCREEN))
const size = { width: GLYPH.width, height: (GLYPHS.count + 1) * GLYPH.height }
save('characters.y', (await draw(characters, size)).subarray(0, size.width * size.height))
await browser.close()
