// The steps on the voice screen that journeys share, and a watch on the voicemail player.
import type { BrowserContext, Locator, Page } from 'playwright-core'
import { button } from '#e2e/calls/screen.ts'

declare global {
  /** The element that was last given a voicemail to play. */
  var voicemailAudio: HTMLMediaElement | undefined
  /** The object addresses of audio that the page hasn't released. */
  var audioAddresses: Map<string, Blob>
}

export const sectionTab = (page: Page, name: string): Locator =>
  page.locator('.section-tab', { hasText: name })

/** Presses a button of a row, which shows only while the pointer is on the row. */
export async function command(row: Locator, name: string): Promise<void> {
  await row.hover()
  await button(row, name).click()
}

/** Notes what the voicemail player does. To be given to a client as `prepare`. */
export function watchAudio(context: BrowserContext): Promise<unknown> {
  return context.addInitScript(() => {
    globalThis.audioAddresses = new Map()
    const [create, revoke] = [URL.createObjectURL.bind(URL), URL.revokeObjectURL.bind(URL)]
    URL.createObjectURL = (blob) => {
      const address = create(blob)
      if (blob instanceof Blob && blob.type.startsWith('audio/')) audioAddresses.set(address, blob)
      return address
    }
    URL.revokeObjectURL = (address) => {
      audioAddresses.delete(address)
      revoke(address)
    }
    globalThis.Audio = new Proxy(Audio, {
      construct(Element, given: []) {
        const element = new Element(...given)
        element.addEventListener('loadstart', () => {
          if (audioAddresses.has(element.src)) globalThis.voicemailAudio = element
        })
        return element
      },
    })
  })
}

export const playerOf = (page: Page) =>
  page.evaluate(() => {
    const { paused, currentTime, duration } = globalThis.voicemailAudio ?? {}
    return { paused, currentTime, duration }
  })
