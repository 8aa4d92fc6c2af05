// `npx node scripts/drawFilms.ts` draws the films of those whom the sandbox plays in meetings: their portraits, moving.
// A film is a loop of four seconds in VP8, so that a server only has to send bytes.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import ffmpeg from '@ffmpeg-installer/ffmpeg'
import { chromium, type Page } from 'playwright-core'
import { findBrowser } from '#electron-local/browser.ts'
import { looksOf } from '#sandbox/company/portraits.ts'
import { filmed } from '#sandbox/meetings/rooms/filmed.ts'

const RATE = 10
const FRAMES = 40
const folder = join(import.meta.dirname, '../sandbox/meetings/rooms/films')

/** @param time goes from 0 to 1; at 1 everything is where it was at 0, so that the film can be a loop */
function drawPerson(extension: string, time: number): string {
  const { hue, skin, hair } = looksOf(extension)
  const seed = Number(extension)
  const turn = 2 * Math.PI * time
  const [x, y] = [3 * Math.sin(turn + seed), 1.6 * Math.sin(2 * turn)]
  const mouth = 0.9 + 2.5 * Math.max(0, Math.sin(7 * turn) * Math.sin(3 * turn + seed))
  const lid = (time * 4 + seed) % 1 < 0.07 ? 0.3 : 1.6
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="-37 0 170 96" style="position:fixed;inset:0">
    <rect x="-37" width="170" height="96" fill="hsl(${hue} 45% 78%)"/>
    <rect x="-30" y="10" width="34" height="50" fill="hsl(${hue} 40% 86%)"/>
    <rect x="96" y="30" width="30" height="66" fill="hsl(${hue} 30% 60%)"/>
    <ellipse cx="48" cy="104" rx="38" ry="32" fill="hsl(${hue + 150} 35% 35%)"/>
    <g transform="translate(${x} ${y}) rotate(${x} 48 80)">
      <ellipse cx="48" cy="40" rx="22" ry="24" fill="${hair}"/>
      <path d="M41 58h14v16a7 7 0 0 1-14 0z" fill="${skin}"/>
      <ellipse cx="48" cy="46" rx="16" ry="19" fill="${skin}"/>
      <path d="M30 42q2-20 20-19t16 19q-14-3-20-11-5 8-16 11" fill="${hair}"/>
      <ellipse cx="42" cy="47.5" rx="1.3" ry="${lid}" fill="${hair}"/>
      <ellipse cx="54" cy="47.5" rx="1.3" ry="${lid}" fill="${hair}"/>
      <ellipse cx="48" cy="57" rx="4.5" ry="${mouth}" fill="#5a1f1f"/>
    </g>
  </svg>`
}

async function film(page: Page, extension: string): Promise<void> {
  const file = join(folder, `${extension}.ivf`)
  const input = `-y -loglevel error -f image2pipe -framerate ${RATE} -i pipe:0`
  // Key frames every two seconds: whoever joins later begins with one.
  const output = '-c:v libvpx -b:v 120k -deadline best -cpu-used 0 -auto-alt-ref 0 -g 20 -keyint_min 20'
  const encoder = spawn(
    ffmpeg.path,
    [...input.split(' '), ...output.split(' '), '-error-resilient', '1', '-pix_fmt', 'yuv420p', file],
    { stdio: ['pipe', 'inherit', 'inherit'] },
  )
  for (let frame = 0; frame < FRAMES; frame++) {
    await page.setContent(drawPerson(extension, frame / FRAMES))
    encoder.stdin.write(await page.screenshot())
  }
  encoder.stdin.end()
  await once(encoder, 'exit')
}

mkdirSync(folder, { recursive: true })
const browser = await chromium.launch({ executablePath: findBrowser() ?? '' })
const page = await browser.newPage({ viewport: { width: 320, height: 180 } })
for (const extension of filmed) await film(page, extension)
await browser.close()
