// An agent who goes back and forth between two long conversations with customers. In processor time, since on a busy
// machine everything else lasts longer.
import assert from 'node:assert/strict'
import type { Page } from 'playwright-core'
import { median, type Figure } from '#bench/figure.ts'
import { busiest } from '#bench/taskTime.ts'
import { bubble, openMessagingTab, openTicket } from '#e2e/contactCentre/steps.ts'
import { closeSharedBrowser, Stage } from '#e2e/stage.ts'

const FRAME_MS = 1000 / 60
const MESSAGES = 500

/** All of it comes by being scrolled through, page by page. */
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

export default async function measure(): Promise<Figure[]> {
  const stage = await Stage.open()
  try {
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
    return [
      {
        name: `switching between two loaded conversations of ${MESSAGES} messages`,
        value: median(times) / FRAME_MS,
        unit: 'frames',
        atMost: 3,
      },
    ]
  } finally {
    await stage.close()
    await closeSharedBrowser()
  }
}
