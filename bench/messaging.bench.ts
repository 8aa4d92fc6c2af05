// An agent with long conversations, and one with very many. In processor time, since on a busy machine everything else lasts
// longer.
import assert from 'node:assert/strict'
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { median, ratio, type Figure } from '#bench/figure.ts'
import { busiest } from '#bench/taskTime.ts'
import { bubble, openMessagingTab, openTicket, tickets } from '#e2e/contactCentre/steps.ts'
import { closeSharedBrowser, Stage } from '#e2e/stage.ts'

const FRAME_MS = 1000 / 60
const MESSAGES = 500
const SETTLING_MS = 500

/** Scrolls through the whole conversation, which loads it page by page. */
const readAll = (page: Page) =>
  page.locator('.ticket-messages').evaluate(async (list) => {
    while (!list.textContent.includes('Reading 1:')) {
      list.scrollTop = 0
      await new Promise(requestAnimationFrame)
    }
  })

const timeSwitch = (page: Page, at: number) =>
  busiest(page, async () => {
    await openTicket(page, `made-${at}`, `Customer ${at + 1}`)
    await bubble(page, `Reading ${MESSAGES}:`).waitFor()
  })

async function switching(stage: Stage): Promise<Figure> {
  stage.sandbox.control.centre.startWith({ conversations: 2, messages: MESSAGES, agent: '2001' })
  const { page } = await stage.agent('agnieszka')
  await openMessagingTab(page)
  for (const at of [0, 1]) {
    await openTicket(page, `made-${at}`, `Customer ${at + 1}`)
    await readAll(page)
  }
  const times = []
  for (let turn = 0; turn < 10; turn++) times.push(await timeSwitch(page, turn % 2))
  assert.equal(times.length, 10)
  return {
    name: `switching between two loaded conversations of ${MESSAGES} messages`,
    value: median(times) / FRAME_MS,
    unit: 'frames',
    atMost: 3,
  }
}

/**
 * Signs in an agent with so many conversations, half of which wait for somebody. Gives a function that opens their
 * page, and tells how long the page's thread has worked for it.
 */
async function withConversations(stage: Stage, conversations: number): Promise<() => Promise<number>> {
  const waiting = conversations / 2
  stage.sandbox.control.centre.startWith({ conversations, waiting, messages: 1, agent: '2001' })
  const { page } = await stage.agent('agnieszka')
  const devTools = await page.context().newCDPSession(page)
  await devTools.send('Performance.enable', { timeDomain: 'threadTicks' })
  const worked = async () => {
    const { metrics } = await devTools.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'TaskDuration')?.value ?? NaN
  }
  return async () => {
    await page.getByRole('button', { name: 'Team chat' }).click()
    await tickets(page).first().waitFor({ state: 'detached' })
    await wait(SETTLING_MS)
    const before = await worked()
    await openMessagingTab(page)
    await bubble(page, 'Reading 1:').waitFor()
    await wait(SETTLING_MS)
    return (await worked()) - before
  }
}

async function opening(many: Stage, few: Stage): Promise<Figure> {
  const [openMany, openFew] = await Promise.all([withConversations(many, 1000), withConversations(few, 20)])
  // The first opening only loads the code.
  for (const open of [openMany, openFew]) await open()
  return {
    name: 'opening the page with 1,000 conversations, against 20',
    value: await ratio(7, openMany, openFew),
    atMost: 1.3,
  }
}

export default async function measure(): Promise<Figure[]> {
  const stages = [await Stage.open(), await Stage.open(), await Stage.open()] as const
  const [first, ...others] = stages
  try {
    return [await switching(first), await opening(...others)]
  } finally {
    for (const stage of stages) await stage.close()
    await closeSharedBrowser()
  }
}
