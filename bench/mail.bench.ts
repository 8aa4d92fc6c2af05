// A mail of 380 KB: how soon it shows, against a bare frame with the same HTML, also where several are opened at once, and
// how it is to type above it.
import assert from 'node:assert/strict'
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { median, percentile95, type Figure } from '#bench/figure.ts'
import { agnieszka } from '#bench/omniSocket.ts'
import { closeSharedBrowser, Stage } from '#e2e/stage.ts'
import { demoMails } from '#sandbox/centre/demo/mails.ts'

const ROUNDS = 12
/** The first rounds only warm up the code. */
const FIRST_ROUNDS = 3
const KEYS = 40
const FRAME_MS = 1000 / 60

const SEVERAL = 5
const CONVERSATIONS = 3

declare global {
  /** Resolves once the next long mail stands in its frame as a whole, and was painted. */
  var longMailPainted: () => Promise<void>
}

/** Runs in the page and in every frame in it: a frame tells the page when it has painted a long mail. */
function watchPainting(): void {
  if (parent === window) {
    globalThis.longMailPainted = () =>
      new Promise((resolve) => {
        addEventListener('message', function hear({ data }) {
          if (data !== 'painted') return
          removeEventListener('message', hear)
          resolve()
        })
      })
    return
  }
  const tell = () => {
    if (document.readyState !== 'complete' || innerHeight < 5000) return
    removeEventListener('resize', tell)
    requestAnimationFrame(() => {
      const { port1, port2 } = new MessageChannel()
      port1.addEventListener('message', () => parent.postMessage('painted', '*'))
      port1.start()
      port2.postMessage(null)
    })
  }
  addEventListener('load', tell)
  addEventListener('resize', tell)
  // The browser may run this only after the mail has loaded.
  tell()
}

const timeMails = (page: Page, ticket: string) =>
  page.evaluate(
    async ({ ticket_id, rounds, quotes }) => {
      async function timeBare(html: string): Promise<number> {
        const start = performance.now()
        const frame = document.createElement('iframe')
        // The program's own frame for a mail has a process of its own, too.
        frame.sandbox.value = 'allow-scripts'
        frame.style.cssText = `position: fixed; inset: 0 auto auto 0; border: 0; width: ${document.querySelector('.email-message')?.clientWidth}px`
        frame.srcdoc = html
        frame.addEventListener('load', () => (frame.style.height = '6000px'))
        document.body.append(frame)
        await longMailPainted()
        const took = performance.now() - start
        frame.remove()
        return took
      }

      async function timeOurs(name: string, html: string): Promise<number> {
        const start = performance.now()
        receive(name, html)
        await longMailPainted()
        return performance.now() - start
      }

      function receive(name: string, html: string): void {
        const mail = {
          from: 'helga@nordhavn.example',
          to: [],
          cc: [],
          bcc: [],
          subject: name,
          in_reply_to: '',
        }
        const payload = { ...mail, ticket_id, msg_id: name, message: name, html }
        const data = JSON.stringify({ event: 'email_received', payload })
        omniSocket.dispatchEvent(new MessageEvent('message', { data }))
      }

      // All these frames share a process. Taking a long one away keeps it busy, and isn't part of showing the next.
      const settle = () => new Promise((resolve) => setTimeout(resolve, 500))
      const times = []
      for (let round = 0; round < rounds; round++) {
        const html = (name: string) => `<h1>${name}</h1>${quotes}`
        const bare = await timeBare(html(`Bare ${round}`))
        await settle()
        times.push({ bare, ours: await timeOurs(`Mail ${round}`, html(`Mail ${round}`)) })
        for (let short = 0; short < 20; short++) receive(`Short ${round}.${short}`, '')
        await settle()
      }
      return times
    },
    { ticket_id: ticket, rounds: ROUNDS, quotes: demoMails.quotes() },
  )

/** The time from a click on a conversation until its newest mail is shown. */
const timeOpening = (page: Page, subject: string) =>
  page.evaluate(async (name) => {
    const row = Array.from(document.querySelectorAll<HTMLElement>('.tickets-list-item')).find(
      ({ textContent }) => textContent.includes(name),
    )
    const start = performance.now()
    row?.click()
    await longMailPainted()
    return performance.now() - start
  }, subject)

/** The milliseconds from each key to the frame that shows it. */
async function timeKeys(page: Page): Promise<number[]> {
  const form = page.locator('.send-email')
  await form.getByRole('button', { name: 'Forward', exact: true }).click()
  const text = form.getByRole('textbox', { name: 'Write your e-mail' })
  await text.press('Control+Home')
  await wait(500)
  const times = await page.evaluateHandle(() => {
    const frames: number[] = []
    addEventListener('keydown', ({ timeStamp }) => {
      requestAnimationFrame(() => frames.push(performance.now() - timeStamp))
    })
    return frames
  })
  for (let key = 0; key < KEYS; key++) {
    await page.keyboard.press('a')
    await wait(50)
  }
  assert.ok((await text.innerText()).startsWith('a'.repeat(KEYS)))
  return times.jsonValue()
}

export default async function measure(): Promise<Figure[]> {
  const stage = await Stage.open()
  try {
    const { centre } = stage.sandbox.control
    centre.startWith('nothing')
    const write = (subject: string, mails: string[]): string => {
      const customer = { id: subject, name: subject }
      const ticket = centre.mail('Hello', { customer, subject, html: mails[0] })
      for (const html of mails.slice(1)) centre.mail('Hello', { ticket, subject, html })
      centre.agent('2001').pick(ticket)
      return ticket
    }
    for (let at = 0; at < CONVERSATIONS; at++) {
      write(`One ${at}`, [`${at}${demoMails.quotes()}`])
      write(
        `Several ${at}`,
        Array.from({ length: SEVERAL }, (_, number) => `${at}.${number}${demoMails.quotes()}`),
      )
    }
    const ticket = write('Readings', ['Hello'])
    const { page } = await agnieszka(stage)
    await page.addInitScript(watchPainting)
    await page.evaluate(watchPainting)
    await page.setViewportSize({ width: 1280, height: 1200 })
    await page.getByRole('button', { name: 'E-mail' }).click()
    await page.locator('.tickets-list-item', { hasText: 'Readings' }).click()
    await page.locator('.mail-frame').waitFor()
    await wait(1000)
    const times = (await timeMails(page, ticket)).slice(FIRST_ROUNDS)
    const ours = median(times.map((time) => time.ours))
    const keys = await timeKeys(page)
    const openings = { one: [] as number[], several: [] as number[] }
    for (let at = 0; at < CONVERSATIONS; at++) {
      openings.one.push(await timeOpening(page, `One ${at}`))
      await wait(1000)
      openings.several.push(await timeOpening(page, `Several ${at}`))
      await wait(1000)
    }
    return [
      {
        name: 'From the record of a mail of 380 KB to the frame that shows it, against a bare frame',
        value: ours / median(times.map(({ bare }) => bare)),
        atMost: 1.3,
      },
      { name: 'Showing it', value: ours, unit: 'ms' },
      {
        name: `From the click on a conversation to the newest of ${SEVERAL} such mails, against one with one`,
        value: median(openings.several) / median(openings.one),
        atMost: 2,
      },
      {
        name: 'From a key to the next frame above a forwarded mail of that size',
        value: percentile95(keys) / FRAME_MS,
        unit: 'frames',
        atMost: 1,
      },
    ]
  } finally {
    await stage.close()
    await closeSharedBrowser()
  }
}
