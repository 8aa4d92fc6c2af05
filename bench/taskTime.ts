// Measures a page's tasks in processor time, by a trace: on a busy machine a task also lasts while it waits.
import assert from 'node:assert/strict'
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'

export const TASK_CATEGORIES = ['toplevel', '__metadata']

interface Entry {
  pid: number
  tid: number
  tdur?: number
  args?: { name?: string }
}

/** The most processor time of one task of a page, in milliseconds. */
export function mostTaskTime(trace: string): number {
  const { traceEvents } = JSON.parse(trace) as { traceEvents: Entry[] }
  const threadOf = ({ pid, tid }: Entry) => `${pid}/${tid}`
  const pages = new Set(traceEvents.filter(({ args }) => args?.name === 'CrRendererMain').map(threadOf))
  assert.ok(pages.size > 0, "The trace doesn't have the page")
  const times = traceEvents.filter((entry) => pages.has(threadOf(entry))).map(({ tdur = 0 }) => tdur)
  return times.reduce((most, time) => Math.max(most, time), 0) / 1000
}

/** The most processor time of one task while `act` runs. */
export async function busiest(page: Page, act: () => Promise<unknown>): Promise<number> {
  const browser = page.context().browser()
  await browser?.startTracing(page, { categories: TASK_CATEGORIES })
  await act()
  await wait(100)
  return mostTaskTime(String(await browser?.stopTracing()))
}
