// A busy SMS line: 2,000 conversations under 20 messages a second, and a conversation of 10,000.
import assert from 'node:assert/strict'
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { median, type Figure } from '#bench/figure.ts'
import { LOADED_MODULES } from '#e2e/calls/probe.ts'
import { bubble, openConversation, openSmsTab, pane, row } from '#e2e/sms/steps.ts'
import { closeSharedBrowser, Stage } from '#e2e/stage.ts'
import { smsLines } from '#sandbox/company/people.ts'
import { conversationId } from '#sandbox/services/sms/model.ts'

interface StoreFactory {
  get(): { getSmsMessagesBySessionId(sessionId: string): Promise<unknown[]> }
}

const numberOf = (at: number) => `+${12_022_000_000 + at}`

async function underLoad(stage: Stage): Promise<Figure[]> {
  const { sms } = stage.sandbox.control
  sms.startWith({ conversations: 2000, messages: 1 })
  const { page } = await stage.client('nora')
  await openSmsTab(page)
  await openConversation(page, numberOf(1))
  await wait(1000)
  const tasks = await page.evaluateHandle(() => {
    const durations: number[] = []
    new PerformanceObserver((list) =>
      durations.push(...list.getEntries().map(({ duration }) => duration)),
    ).observe({ type: 'longtask' })
    return durations
  })
  let count = 0
  const incoming = setInterval(() => sms.receive(numberOf(2 + ((++count * 37) % 1990)), `Text ${count}`), 50)
  try {
    await pane(page).locator('.sms-rows').hover()
    for (let turn = 0; turn < 40; turn++) await Promise.all([page.mouse.wheel(0, 240), wait(75)])
    await pane(page).getByRole('searchbox').pressSequentially('2001999', { delay: 300 })
    await row(page, numberOf(1999)).waitFor()
  } finally {
    clearInterval(incoming)
  }
  assert.ok(count > 80)
  const long = await tasks.jsonValue()
  await pane(page).getByRole('searchbox').fill('')
  await pane(page).getByText(`Text ${count}`, { exact: true }).waitFor()
  return [
    {
      name: 'Tasks over 50 ms while scrolling and searching 2,000 conversations',
      value: long.length,
      unit: 'times',
      atMost: 0,
    },
    { name: 'The longest of them', value: Math.max(0, ...long), unit: 'ms' },
  ]
}

/** The time from a click on a conversation to the frame that shows its last message. */
const timeOpening = (page: Page) =>
  row(page, numberOf(0)).evaluate(async (element: HTMLElement) => {
    const start = performance.now()
    element.click()
    while (!document.querySelector('#sms-message-list-wrapper')?.textContent.includes('Reading 10000:'))
      await new Promise(requestAnimationFrame)
    return performance.now() - start
  })

/** Finds the page's own way to its open store, to which `getMessagesBySessionId` only passes the call on. */
const FIND_STORE_FACTORY = `${LOADED_MODULES}.then((modules) =>
  modules.flatMap(Object.values).find((value) => value?.takeReplacement))`

async function timeReading(page: Page, sessionId: string): Promise<number> {
  const stored = await page.evaluateHandle<StoreFactory>(FIND_STORE_FACTORY)
  const { took, count } = await stored.evaluate(async (factory, id) => {
    const start = performance.now()
    const { length } = await factory.get().getSmsMessagesBySessionId(id)
    return { took: performance.now() - start, count: length }
  }, sessionId)
  assert.equal(count, 10_000)
  return took
}

async function longConversation(stage: Stage): Promise<Figure[]> {
  stage.sandbox.control.sms.startWith({ conversations: 2, messages: 10_000 })
  const { page } = await stage.client('nora')
  await openSmsTab(page)
  await openConversation(page, numberOf(0))
  // Scrolling through the whole conversation brings all of it into the local store.
  await page.locator('#sms-message-list-wrapper').evaluate(async (box) => {
    while (!box.textContent.includes('Reading 1:')) {
      box.scrollTop = 0
      await new Promise(requestAnimationFrame)
    }
  })
  const times = []
  for (let round = 0; round < 5; round++) {
    await openConversation(page, numberOf(1))
    const read = await timeReading(page, conversationId(smsLines.direct.number, numberOf(0)))
    times.push({ read, shown: await timeOpening(page) })
    await bubble(page, 'Reading 10000:').waitFor()
  }
  return [
    {
      name: 'Opening 10,000 stored messages, against getMessagesBySessionId alone',
      value: median(times.map(({ shown, read }) => shown / read)),
      atMost: 3,
    },
    { name: 'Opening them', value: median(times.map(({ shown }) => shown)), unit: 'ms' },
  ]
}

export default async function measure(): Promise<Figure[]> {
  const figures: Figure[] = []
  try {
    for (const scene of [underLoad, longConversation]) {
      const stage = await Stage.open()
      figures.push(...(await scene(stage).finally(() => stage.close())))
    }
  } finally {
    await closeSharedBrowser()
  }
  return figures
}
