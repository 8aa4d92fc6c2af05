// Mails that strangers make to stop the program: how long each holds up the page, at a click on it and while it is passed on.
import assert from 'node:assert/strict'
import { setTimeout as wait } from 'node:timers/promises'
import type { Frame, Page } from 'playwright-core'
import type { Figure } from '#bench/figure.ts'
import { mostTaskTime, TASK_CATEGORIES } from '#bench/taskTime.ts'
import { form, openMails, press } from '#e2e/contactCentre/mails.ts'
import { hostileMails } from '#e2e/messages/hostileThings.ts'
import { closeSharedBrowser, Stage } from '#e2e/stage.ts'

const MOST_MS = 200
const MARK = 'The page itself'

/** The most processor time of one of the page's own tasks: a mail's frame has another process, and may take as long as it likes. */
async function busiestOf(page: Page, act: () => Promise<unknown>): Promise<number> {
  const browser = page.context().browser()
  assert.ok(browser)
  await browser.startTracing(page, { categories: [...TASK_CATEGORIES, 'blink.user_timing'] })
  await page.evaluate((name) => performance.mark(name), MARK)
  await act()
  const { traceEvents } = JSON.parse(String(await browser.stopTracing())) as {
    traceEvents: { name: string; pid: number }[]
  }
  const own = traceEvents.find(({ name }) => name === MARK)?.pid
  return mostTaskTime(JSON.stringify({ traceEvents: traceEvents.filter(({ pid }) => pid === own) }))
}

/**
 * Waits for the mail's end in the mails' own frames alone: the browser driver's locators would have the page read the
 * whole mail, and that would be measured.
 */
async function untilShown(page: Page, end: string): Promise<void> {
  const isShown = (frame: Frame) =>
    frame.evaluate((text) => document.body.textContent.trimEnd().endsWith(text), end).catch(() => false)
  while (!(await Promise.all(page.mainFrame().childFrames().map(isShown))).includes(true)) await wait(50)
}

export default async function measure(): Promise<Figure[]> {
  const stage = await Stage.open()
  try {
    const { centre } = stage.sandbox.control
    centre.startWith('nothing')
    const mails = Object.entries({ Harmless: { html: '' }, ...hostileMails })
    for (const [name, { html, ...fields }] of mails) {
      const customer = { id: name, name, email: 'somebody@foreign.example' }
      const ticket = centre.mail('Hello', {
        subject: name,
        customer,
        html: `${html}<p>The end of ${name}</p>`,
        ...fields,
      })
      centre.agent('2001').pick(ticket)
    }
    const { page, errors } = await stage.agent('agnieszka')
    await page.setViewportSize({ width: 1366, height: 1600 })
    await openMails(page, 'Harmless')
    await untilShown(page, 'The end of Harmless')
    const figures: Figure[] = []
    const add = async (name: string, act: () => Promise<unknown>) =>
      figures.push({ name, value: await busiestOf(page, act), unit: 'ms', atMost: MOST_MS })
    for (const [name] of mails) {
      await add(`Opening "${name}"`, async () => {
        await page.locator('.tickets-list-item', { hasText: name }).click()
        await untilShown(page, `The end of ${name}`)
      })
      await add(`Passing on "${name}"`, async () => {
        await press(page, 'Forward')
        await form(page).locator('[aria-disabled]', { hasText: 'Send' }).waitFor({ state: 'detached' })
        await wait(500)
      })
      await add(`Answering all of "${name}"`, async () => {
        await press(page, 'Discard')
        await press(page, 'Reply all')
        await wait(500)
      })
    }
    assert.deepEqual(errors, [])
    return figures
  } finally {
    await stage.close()
    await closeSharedBrowser()
  }
}
