// The dialogs of a large contact centre: how soon they stand, and what they cost while they are closed.
import assert from 'node:assert/strict'
import type { Page } from 'playwright-core'
import { median, type Figure } from '#bench/figure.ts'
import { LOADED_MODULES } from '#e2e/calls/probe.ts'
import { press } from '#e2e/chat/steps.ts'
import { openMessagingTab, ticketRow, topBar } from '#e2e/contactCentre/steps.ts'
import { closeSharedBrowser, Stage } from '#e2e/stage.ts'
import type { OmniAgentRecord, OmniQueueRecord } from '#ui/contactCentre/omni.wire.ts'

const QUEUES = 300
const AGENTS = 500
const OPENINGS = 9
const STATUS_CHANGES = 200

interface Stores {
  agents: { setAgents(records: OmniAgentRecord[]): void; updateAgent(id: string, change: object): void }
  queues: { setQueues(records: OmniQueueRecord[]): void }
}

declare global {
  /** How many frames pass until `isDone` holds. */
  var framesUntil: (isDone: () => unknown) => Promise<number>
  /** How often the page has sorted names. */
  var sorts: number
}

function watchPage(): void {
  globalThis.framesUntil = async (isDone) => {
    let frames = 0
    while (!isDone()) {
      await new Promise(requestAnimationFrame)
      if (++frames > 1000) throw new Error(`Never true: ${String(isDone)}`)
    }
    return frames
  }
  globalThis.sorts = 0
  const own = Object.getOwnPropertyDescriptor(Intl.Collator.prototype, 'compare')
  Object.defineProperty(Intl.Collator.prototype, 'compare', {
    get(this: Intl.Collator) {
      sorts++
      return own?.get?.call(this) as unknown
    },
  })
}

const FIND_STORES = `${LOADED_MODULES}.then((modules) => {
  const store = (id) =>
    modules.flatMap(Object.values).find((value) => typeof value === 'function' && value.$id === id)()
  return { agents: store('agents'), queues: store('queues') }
})`

async function fill(page: Page) {
  const stores = await page.evaluateHandle<Stores>(FIND_STORES)
  await stores.evaluate(
    ({ agents, queues }, [agentCount, queueCount]) => {
      const people = Array.from({ length: agentCount }, (_, at) => ({
        id: `Agent/${2001 + at}`,
        name: `Agent ${(at * 37) % agentCount}`,
        channels: 63,
        status: { state: 1, login_time: 1, busy: false, pause_time: 0, pause_reason: '' },
      }))
      agents.setAgents(people as never)
      const ids = people.map(({ id }) => id)
      queues.setQueues(
        Array.from({ length: queueCount }, (_, at) => ({
          id: at === 0 ? 'messages' : `queue-${at}`,
          name: `Queue ${(at * 37) % queueCount}`,
          agents: ids.filter((_id, member) => at === 0 || (member + at) % 10 === 0),
          channels: 63,
          voice: false,
          working_hours: true,
        })) as never,
      )
    },
    [AGENTS, QUEUES] as const,
  )
  return stores
}

/** How many frames each opening of the transfer dialog takes. At the first one its code has to come, too. */
async function openings(page: Page): Promise<number[]> {
  const frames = []
  for (let round = 0; round < OPENINGS; round++) {
    frames.push(
      await topBar(page)
        .getByRole('button', { name: 'Transfer' })
        .evaluate((button) => {
          ;(button as HTMLElement).click()
          return framesUntil(() => document.querySelector('.base-dialog [role=combobox]'))
        }),
    )
    if (round === 0) {
      await page.getByRole('combobox', { name: 'Queues' }).click()
      assert.equal(await page.getByRole('option').count(), QUEUES)
      await page.keyboard.press('Escape')
    }
    await press(page.getByRole('dialog'), 'Cancel')
    await page.getByRole('dialog').waitFor({ state: 'detached' })
  }
  return frames.slice(1)
}

async function keystrokes(page: Page): Promise<number> {
  await press(page, 'Choose a template')
  await press(page, 'service_due')
  const frames = await page.getByLabel('Placeholder 1').evaluate(async (field: HTMLInputElement) => {
    const counts = []
    for (const letter of 'Aaliyah Mensah') {
      field.value += letter
      field.dispatchEvent(new Event('input', { bubbles: true }))
      counts.push(
        await framesUntil(() =>
          document.querySelector('.phone-bubble')?.textContent.includes(`Dear ${field.value},`),
        ),
      )
    }
    return counts
  })
  return Math.max(...frames)
}

export default async function measure(): Promise<Figure[]> {
  const stage = await Stage.open()
  try {
    const { page } = await stage.agent('agnieszka')
    await openMessagingTab(page)
    await ticketRow(page, 'Cups for station 4').locator('.lead').click()
    await page.evaluate(watchPage)
    const stores = await fill(page)
    const frames = median(await openings(page))
    assert.ok((await page.evaluate(() => sorts)) > 0, 'Nothing was sorted')
    const sortsWhileClosed = await stores.evaluate(async ({ agents }, changes) => {
      sorts = 0
      for (let at = 0; at < changes; at++) {
        const status = { state: at % 2, loginTime: 1, busy: false, pauseTime: 0, pauseReason: '' }
        agents.updateAgent(`Agent/${2001 + at}`, { status })
        await new Promise((resolve) => setTimeout(resolve))
      }
      return sorts
    }, STATUS_CHANGES)
    return [
      {
        name: `From a click to the transfer dialog, with ${QUEUES} queues and ${AGENTS} agents`,
        value: frames,
        unit: 'frames',
        atMost: 3,
      },
      {
        name: `Lists sorted anew by ${STATUS_CHANGES} agents who change their state while it is closed`,
        value: sortsWhileClosed,
        unit: 'times',
        atMost: 0,
      },
      {
        name: 'From a keystroke to the preview of a template, at most',
        value: await keystrokes(page),
        unit: 'frames',
        atMost: 1,
      },
    ]
  } finally {
    await stage.close()
    await closeSharedBrowser()
  }
}
