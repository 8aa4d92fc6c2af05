// Finding one's way on the voice screen, and listening in on the voicemail player.
import type { BrowserContext, Locator, Page } from 'playwright-core'
import { button } from '#e2e/calls/screen.ts'

declare global {
  /** The element that was last given a voicemail to play. */
  var voicemailAudio: HTMLMediaElement | undefined
  /** The object URLs of audio that the page hasn't released yet. */
  var audioAddresses: Map<string, Blob>
}

export const sectionTab = (page: Page, name: string): Locator =>
  page.locator('.section-tab', { hasText: name })

/** Presses a command of a row, which shows its commands only under the pointer. */
export async function command(row: Locator, name: string): Promise<void> {
  await row.hover()
  await button(row, name).click()
}

/** Notes which audio the page has and plays. It is meant for the `prepare` of a client. */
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
