// A picture for avatars and the icons of groups.
import type { Page } from 'playwright-core'

/** A PNG file that is wider than a picture may be, noisy enough to shrink, and transparent in its middle. */
export async function drawPicture(page: Page): Promise<Buffer> {
  const address = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 2160, height: 400 })
    const pen = canvas.getContext('2d')
    if (!pen) throw new Error('The page cannot draw')
    const noise = pen.createImageData(2160, 20)
    noise.data.set(noise.data.map(() => Math.random() * 256))
    pen.putImageData(noise, 0, 0)
    return canvas.toDataURL()
  })
  return Buffer.from(address.replace(/.*,/, ''), 'base64')
}
