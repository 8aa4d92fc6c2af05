// `npx node scripts/drawTalking.ts` draws what moves the bars beside whoever talks in a meeting: a mask that cuts the
// icon's lines shorter and lets them grow again, every second one in turn.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import ffmpeg from '@ffmpeg-installer/ffmpeg'
import { chromium } from 'playwright-core'
import { findBrowser } from '#electron-local/browser.ts'

const file = join(import.meta.dirname, '../ui/meetings/tiles/talking.webp')
const lengths = [0.5, 0.625, 0.75, 0.875, 1, 0.875, 0.75, 0.625]

const lines = (path: string, length = 1) =>
  `<path d="${path}" transform="translate(0 ${12 - 12 * length}) scale(1 ${length})"/>`

const input = '-y -loglevel error -f image2pipe -framerate 20/3 -i pipe:0'
const output = '-c:v libwebp_anim -lossless 1 -loop 0'
const encoder = spawn(ffmpeg.path, [...input.split(' '), ...output.split(' '), file], {
  stdio: ['pipe', 'inherit', 'inherit'],
})
const browser = await chromium.launch({ executablePath: findBrowser() ?? '' })
const page = await browser.newPage({ viewport: { width: 24, height: 24 }, deviceScaleFactor: 3 })
for (const [frame, length] of lengths.entries()) {
  await page.setContent(`<svg viewBox="0 0 24 24" style="position:fixed;inset:0" stroke="#000" stroke-width="4" stroke-linecap="round">
    ${lines('M2 10v3M10 3v18M18 5v13', length)}${lines('M6 6v11M14 8v7M22 10v3', lengths[(frame + 2) % lengths.length])}
  </svg>`)
  encoder.stdin.write(await page.screenshot({ omitBackground: true }))
}
encoder.stdin.end()
await once(encoder, 'exit')
await browser.close()
