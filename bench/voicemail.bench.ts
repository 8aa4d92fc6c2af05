// How long a long voicemail takes to open, and whether opened voicemails stay in the page's memory.
import assert from 'node:assert/strict'
import type { Page } from 'playwright-core'
import { ratio, type Figure } from '#bench/figure.ts'
import { closeSharedBrowser, Stage } from '#e2e/stage.ts'
import { playerOf, sectionTab, watchAudio } from '#e2e/voice/steps.ts'

const LENGTH_S = 300

declare global {
  /** The last frame with a recording, and when it came. */
  var lastReply: { text: string; at: number }
}

/** Notes each long frame as it arrives, before the program's own listener hears of it. */
function watchReplies(): void {
  globalThis.WebSocket = new Proxy(WebSocket, {
    construct(Socket, given: [string]) {
      const socket = new Socket(...given)
      socket.addEventListener('message', ({ data }) => {
        if (typeof data === 'string' && data.length > 1e6)
          globalThis.lastReply = { text: data, at: performance.now() }
      })
      return socket
    },
  })
}

/** Opens a row. Gives the time from the arrival of a long recording to its drawn waveform. */
function open(page: Page, row: number): Promise<number> {
  return page.evaluate(async (index) => {
    const former = document.querySelector('.waveform')
    document.querySelectorAll<HTMLElement>('.voicemail-row')[index]?.click()
    await new Promise<void>((resolve) => {
      const observer = new MutationObserver(() => {
        const drawn = document.querySelector('.waveform[aria-busy="false"]')
        if (!drawn || drawn === former) return
        observer.disconnect()
        resolve()
      })
      observer.observe(document.body, { subtree: true, attributeFilter: ['aria-busy'] })
    })
    return performance.now() - lastReply.at
  }, row)
}

async function close(page: Page): Promise<void> {
  await page.locator('.voicemail-row.selected .caller').click()
  await page.getByText('No voicemail selected').waitFor()
}

async function openLong(page: Page): Promise<number> {
  const ms = await open(page, 0)
  assert.equal((await playerOf(page)).duration, LENGTH_S)
  await close(page)
  return ms
}

/**
 * Decodes the same recording with the browser's own means. Without a rate it gets the speaker's, as in a plain context.
 */
async function decodeBare(page: Page, sampleRate?: number): Promise<number> {
  const { ms, duration } = await page.evaluate(async (rate) => {
    const { content } = JSON.parse(lastReply.text) as { content: string }
    const context = new AudioContext({ sampleRate: rate })
    const start = performance.now()
    const characters = atob(content)
    const bytes = new Uint8Array(characters.length)
    for (let at = 0; at < bytes.length; at++) bytes[at] = characters.charCodeAt(at)
    const decoded = await context.decodeAudioData(bytes.buffer)
    const end = performance.now()
    await context.close()
    return { ms: end - start, duration: decoded.duration }
  }, sampleRate)
  assert.equal(Math.round(duration), LENGTH_S)
  return ms
}

export default async function measure(): Promise<Figure[]> {
  const stage = await Stage.open()
  try {
    const { email } = stage.account('nora')
    const { voicemail } = stage.sandbox.control
    voicemail.empty(email)
    for (const duration of [LENGTH_S, 2, 3]) voicemail.leave(email, { duration, timestamp: duration })
    const { page } = await stage.client('nora', {
      prepare: (context) => Promise.all([watchAudio(context), context.addInitScript(watchReplies)]),
    })
    await sectionTab(page, 'Voicemails').click()
    await page.locator('.voicemail-row').first().waitFor()

    const against = (rate?: number) =>
      ratio(
        7,
        () => openLong(page),
        () => decodeBare(page, rate),
      )
    const [plain, telephone] = [await against(), await against(8000)]

    const alive = () => page.evaluate(() => audioAddresses.size)
    for (let opening = 0; opening < 50; opening++) await open(page, 1 + (opening % 2))
    const whileOpen = await alive()
    assert.equal((await playerOf(page)).duration, 2)
    await close(page)
    return [
      { name: 'opening a 5-minute voicemail, against bare decoding', value: plain, atMost: 2 },
      { name: 'the same, against bare decoding that does not resample', value: telephone },
      { name: 'audio addresses alive after 50 openings', value: whileOpen, atMost: 1 },
      { name: 'audio addresses alive after closing', value: await alive(), atMost: 0 },
    ]
  } finally {
    await stage.close()
    await closeSharedBrowser()
  }
}
