// Draws a count on the page's icon in the browser's tab.
import { nextTask } from '#ui/foundation/nextTask.ts'
import { formatNotificationCount } from '#ui/foundation/texts/formatting.ts'

const SIZE = 32
/** The badge has colours of its own, since the browser's tabs know none of our themes. */
const [GROUND, TEXT] = ['#cf0917', '#fcfcfc']

function draw(logo: HTMLImageElement | undefined, text: string): string | undefined {
  const canvas = Object.assign(document.createElement('canvas'), { width: SIZE, height: SIZE })
  // A picture drawn on the graphics card would have to be waited for and fetched back.
  const pen = canvas.getContext('2d', { willReadFrequently: true })
  if (!pen) return undefined
  if (logo) pen.drawImage(logo, 0, 0, SIZE, SIZE)
  const width = Math.min(SIZE, 10 + 8 * text.length)
  pen.fillStyle = GROUND
  pen.fillRect(SIZE - width, 12, width, 20)
  Object.assign(pen, { fillStyle: TEXT, font: 'bold 18px sans-serif', textAlign: 'center' })
  pen.fillText(text, SIZE - width / 2, 29, width - 2)
  return canvas.toDataURL()
}

async function load(src: string): Promise<HTMLImageElement> {
  const image = Object.assign(new Image(), { src, crossOrigin: 'anonymous' })
  await image.decode()
  return image
}

/** Returns a function that shows a count; 0 brings the plain icon back. */
export function createFaviconBadge(): (count: number) => void {
  const link = document.querySelector<HTMLLinkElement>('link[rel="icon"]')
  if (!link) return () => undefined
  const plain = link.href
  let logo: Promise<HTMLImageElement | undefined> | undefined
  let latest = ''
  /** The drawn icons by their text: a count goes up and down again with every message that is read as it comes. */
  const drawn = new Map<string, string>()

  async function show(icon: HTMLLinkElement, text: string): Promise<void> {
    const image = await (logo ??= load(plain).catch(() => undefined))
    // Drawing takes milliseconds and gets a task of its own, since the message that has changed the count has taken enough.
    await nextTask()
    if (text !== latest) return
    icon.href = drawn.get(text) ?? draw(image, text) ?? plain
    drawn.set(text, icon.href)
  }

  return (count) => {
    const text = count > 0 ? String(formatNotificationCount(count)) : ''
    // High counts all look the same.
    if (text && text === latest) return
    latest = text
    if (text) void show(link, text)
    else if (link.href !== plain) link.href = plain
  }
}
