// A table of 5,000 rows and 9 columns: what a search costs, and the longest that the contacts page is busy at a stretch.
import assert from 'node:assert/strict'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { nextTick, shallowRef } from 'vue'
import { median, ratio, type Figure } from '#bench/figure.ts'
import { longestTask } from '#bench/longestTask.ts'
import { firstCells, header, openContacts, tableRows } from '#e2e/contacts/tables.ts'
import { closeSharedBrowser, Stage } from '#e2e/stage.ts'
import { PresenceStatus, type PresenceEvent } from '#ui/session/presence.wire.ts'
import { useRowEngine } from '#ui/tables/state/rowEngine.ts'

const ROWS = 5000
const ROUNDS = 5
const LONG_TASK_MS = 50

async function measureSearch(): Promise<Figure> {
  const collator = new Intl.Collator('en', { sensitivity: 'accent' })
  const word = (seed: number) => ((seed * 2654435761) % 2 ** 32).toString(36)
  const records = Array.from({ length: ROWS }, (_, row) =>
    Array.from({ length: 9 }, (_cell, at) => word(row * 9 + at)),
  )
  const columns = Array.from({ length: 9 }, (_, at) => ({
    id: `c${at}`,
    header: '',
    accessorFn: (record: string[]) => record[at],
  }))
  const state = shallowRef({
    columnFilters: [],
    columnVisibility: {},
    globalFilter: '',
    sorting: [{ id: 'c0', desc: false }],
  })
  const table = useRowEngine({
    data: shallowRef(records),
    columns: shallowRef(columns),
    collator: shallowRef(collator),
    state,
  })

  let round = 0
  let found: unknown[] = []
  const text = () => (10 + round).toString(36)
  const searching = async () => {
    round++
    const start = performance.now()
    state.value = { ...state.value, globalFilter: text() }
    await nextTick()
    found = table.matches.value.map(({ original }) => original)
    return performance.now() - start
  }
  const bare = () => {
    const wanted = text()
    const start = performance.now()
    const expected = records
      .filter((record) => record.some((cell) => cell.toLowerCase().includes(wanted)))
      .sort(([a = ''], [b = '']) => collator.compare(a, b))
    const time = performance.now() - start
    assert.ok(expected.length > 1000)
    assert.deepEqual(found, expected)
    return Promise.resolve(time)
  }
  return {
    name: 'a search with name sort, against a bare filter and sort',
    value: await ratio(21, searching, bare),
    atMost: 4,
  }
}

/** The middle of several rounds, each of which must change what `seen` reads. */
async function busy(
  page: Page,
  name: string,
  seen: () => Promise<unknown>,
  act: (round: number) => Promise<void>,
): Promise<Figure> {
  const times: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    const before = await seen()
    times.push(await longestTask(page, () => act(round)))
    assert.notDeepEqual(await seen(), before, `Nothing has changed by ${name}`)
  }
  return { name, value: median(times), unit: 'ms', atMost: LONG_TASK_MS }
}

async function measurePage(stage: Stage, page: Page): Promise<Figure[]> {
  await tableRows(page).nth(3).hover()
  const scrolling = await busy(page, 'scrolling', firstCells(page), async () => {
    for (let turn = 0; turn < 20; turn++) await page.mouse.wheel(0, 120)
  })
  const rows = await tableRows(page).count()

  const edge = header(page, 'name').getByRole('separator')
  const dragging = await busy(
    page,
    'dragging an edge',
    () => edge.boundingBox(),
    async () => {
      const { x = 0, y = 0 } = (await edge.boundingBox()) ?? {}
      await page.mouse.move(x + 4, y + 10)
      await page.mouse.down()
      await page.mouse.move(x + 44, y + 10, { steps: 20 })
      await page.mouse.up()
    },
  )

  await header(page, 'extension').locator('.sort').click()
  const presence = await busy(
    page,
    '200 presence events a second, sorted by presence',
    firstCells(page),
    async (round) => {
      const si = round % 2 ? PresenceStatus.OFFLINE : PresenceStatus.IDLE
      for (let at = 0; at < 200; at++) {
        const info = { ex: String(10_000 + at), sc: 0, sm: '', os: 1, ds: 0, ms: 0, ws: 0, si }
        const event: PresenceEvent = { type: 'event', event: 'event_presence', info }
        stage.sandbox.control.push(stage.account('nora').email, event)
        await sleep(5)
      }
    },
  )
  return [{ name: 'rows in the document, of 99', value: rows / 99, atMost: 1 }, scrolling, dragging, presence]
}

export default async function measure(): Promise<Figure[]> {
  const search = await measureSearch()
  const stage = await Stage.open({ crowd: ROWS })
  try {
    const { page } = await stage.client('nora')
    await openContacts(page)
    assert.ok(Number(await page.getByRole('table').getAttribute('aria-rowcount')) > ROWS)
    // What the page does after a sign-in must not count as the table's work.
    await sleep(5000)
    return [search, ...(await measurePage(stage, page))]
  } finally {
    await stage.close()
    await closeSharedBrowser()
  }
}
