// The search and the directory sidebar in a company of 5,000: the longest that the page is busy at a stretch.
import assert from 'node:assert/strict'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { median, type Figure } from '#bench/figure.ts'
import { openChat, openChatTab } from '#e2e/chat/steps.ts'
import { longestTask } from '#bench/longestTask.ts'
import { directoryRows, openDirectory, results, sidebar } from '#e2e/contacts/steps.ts'
import { closeSharedBrowser, Stage } from '#e2e/stage.ts'
import type { PresenceEvent } from '#ui/session/presence.wire.ts'

const CROWD = 5000
const ROUNDS = 5
const LONG_TASK_MS = 50

async function measureSearch(page: Page): Promise<Figure[]> {
  const [opening, keys, rows]: [number[], number[], number[]] = [[], [], []]
  const found = async () => Number(await page.getByRole('grid').getAttribute('aria-rowcount'))
  for (let round = 0; round < ROUNDS; round++) {
    opening.push(await longestTask(page, () => page.keyboard.press('Control+k')))
    assert.ok((await found()) > CROWD, 'Not everybody is listed')
    rows.push(await results(page).count())
    assert.ok(rows.at(-1), 'No row is drawn')
    keys.push(await longestTask(page, () => page.keyboard.type('ara a', { delay: 80 })))
    assert.ok((await found()) < CROWD / 10, 'Nobody was filtered out')
    await page.keyboard.press('Escape')
  }
  return [
    { name: 'opening the search', value: median(opening), unit: 'ms', atMost: LONG_TASK_MS },
    {
      name: 'opening it for the first time',
      value: opening[0] ?? Infinity,
      unit: 'ms',
      atMost: LONG_TASK_MS,
    },
    { name: 'a key in the search', value: median(keys), unit: 'ms', atMost: LONG_TASK_MS },
    { name: 'rows of the search in the document, of 60', value: Math.max(...rows) / 60, atMost: 1 },
  ]
}

/** Within a second, the first 200 of the crowd sign in, or out. */
async function comeAndGo(stage: Stage, os: number): Promise<void> {
  for (let at = 0; at < 200; at++) {
    const info = { ex: String(10_000 + at), sc: 0, sm: '', os, ds: 0, ms: 0, ws: 0, si: 0 as const }
    const event: PresenceEvent = { type: 'event', event: 'event_presence', info }
    stage.sandbox.control.push(stage.account('nora').email, event)
    await sleep(5)
  }
}

async function measureSidebar(stage: Stage, page: Page): Promise<Figure[]> {
  await openDirectory(page)
  const [all, presence]: [number[], number[]] = [[], []]
  const first = () => directoryRows(page).first().getByRole('checkbox')
  const selectAll = sidebar(page).locator('.selection-control')
  await selectAll.focus()
  for (let round = 0; round < ROUNDS; round++) {
    all.push(await longestTask(page, () => page.keyboard.press('Space')))
    assert.equal(await first().isChecked(), round % 2 === 0)
  }
  await page.keyboard.press('Space')
  for (let round = 0; round < ROUNDS; round++) {
    const before = await directoryRows(page).allInnerTexts()
    presence.push(await longestTask(page, () => comeAndGo(stage, round % 2 ? 1 : 1000)))
    assert.notDeepEqual(await directoryRows(page).allInnerTexts(), before, 'The order has not followed')
  }
  return [
    { name: 'select all', value: median(all), unit: 'ms', atMost: LONG_TASK_MS },
    {
      name: 'the sidebar under 200 presence events a second',
      value: median(presence),
      unit: 'ms',
      atMost: LONG_TASK_MS,
    },
    {
      name: 'rows of the sidebar in the document, of 60',
      value: (await directoryRows(page).count()) / 60,
      atMost: 1,
    },
  ]
}

export default async function measure(): Promise<Figure[]> {
  const stage = await Stage.open({ crowd: CROWD })
  try {
    const { page } = await stage.client('nora')
    await openChatTab(page)
    await openChat(page, 'Amara Okonkwo')
    // What the page does after a sign-in must not count as the search's work.
    await sleep(5000)
    return [...(await measureSearch(page)), ...(await measureSidebar(stage, page))]
  } finally {
    await stage.close()
    await closeSharedBrowser()
  }
}
