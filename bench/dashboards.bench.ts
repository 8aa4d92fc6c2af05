// The dashboards of a busy company: how long each second keeps the page busy with 500 agents and 500 conversations, what a
// poll of 2,000 live calls costs, and how large the figures on a wall are.
import assert from 'node:assert/strict'
import { setTimeout as sleep } from 'node:timers/promises'
import { median, type Figure } from '#bench/figure.ts'
import { longestTask } from '#bench/longestTask.ts'
import { openDashboard, row, setRefreshRates } from '#e2e/dashboards/steps.ts'
import { closeSharedBrowser, Stage } from '#e2e/stage.ts'

/**
 * Takes three groups of figures one after another, each on a stage of its own, so that the crowd
 * of one does not burden the next. Ticks are timed from outside as the page's longest task. Polls
 * are timed inside the page by a replaced fetch, which stores its results in a global that the
 * bench reads back later. Sizes are read from the computed style at two window sizes. The browser
 * is shared by the stages and closed after the last.
 */
const ROUNDS = 7
const FRAME_MS = 1000 / 60

async function measureTicks(): Promise<Figure[]> {
  const stage = await Stage.open()
  try {
    const { centre } = stage.sandbox.control
    centre.startWith({ conversations: 500, messages: 1 })
    centre.crowd({ agents: 500 })
    const { page } = await stage.agent('samuel', 'Supervisor')
    const figures: Figure[] = []
    for (const [tab, state] of [
      ['Agents', 'Signed in'],
      ['Active conversations', 'Queued'],
    ] as const) {
      await openDashboard(page, tab)
      await row(page, state).waitFor()
      // Work left from opening the tab would otherwise be counted as a tick.
      await sleep(2000)
      const rounds: number[] = []
      // A round lasts a little longer than a second, so at least one tick falls into it.
      for (let round = 0; round < ROUNDS; round++) rounds.push(await longestTask(page, () => sleep(1100)))
      assert.ok(await row(page, state).isVisible())
      figures.push({
        name: `a tick of the clock, ${tab.toLowerCase()}`,
        value: median(rounds),
        unit: 'ms',
        atMost: FRAME_MS,
      })
    }
    return figures
  } finally {
    await stage.close()
  }
}

const CALLS = 2000
const POLLS = 15

declare global {
  /**
   * For each poll, the milliseconds from the answer's text to laid-out rows, and those of writing the same cells by
   * hand.
   */
  var polls: { measured: number; byHand: number }[]
}

/** Times what the page does with each poll. The answers are changed, so that every number differs from the one before. */
function watchPolls(): void {
  // This function is sent to the page as text, so it can use nothing from the module around it.
  // That is why writeByHand is nested inside.
  globalThis.polls = []
  const ask = globalThis.fetch
  globalThis.fetch = async (...request) => {
    const answer = await ask(...request)
    if (!(request[0] as string).includes('/ergs/calls/state')) return answer
    // After three recorded polls, a number that began with 0012025 begins with 001000003. The
    // prefix moves on only when a poll has been recorded.
    const text = (await answer.text()).replaceAll('"0012025', `"00${1000000 + polls.length}`)
    const read = () => {
      // The clock starts when the page asks for the text, which has been fetched by then, so the
      // network is not counted.
      const start = performance.now()
      // The timer comes when the page has done all that follows from the answer.
      setTimeout(() => {
        const table = document.querySelector<HTMLElement>('[role=tabpanel]:not([style*=none]) table')
        // Polls that come while no table is shown are left out.
        if (!table || table.offsetHeight === 0) return
        const measured = performance.now() - start
        // The time is taken before the comparison runs, so writing by hand does not add to it.
        polls.push({ measured, byHand: writeByHand(text, table) })
      })
      return Promise.resolve(text)
    }
    // The property on this one answer hides the inherited method, and status and headers stay as
    // they were. The body has been used up above, so the page has to read it through text().
    return Object.defineProperty(answer, 'text', { value: read })
  }

  function writeByHand(text: string, shown: HTMLElement): number {
    // The cells are copied before the clock starts, because reading them is no part of writing a
    // table.
    const cells = Array.from(shown.querySelectorAll('tbody tr.table-row'), (row) =>
      Array.from(row.querySelectorAll('td'), (cell) => cell.textContent),
    )
    const start = performance.now()
    JSON.parse(text)
    const table = document.createElement('table')
    for (const texts of cells) {
      const row = table.insertRow()
      for (const one of texts) row.insertCell().textContent = one
    }
    document.body.append(table)
    // Reading the height forces the layout at once, so that its cost falls within the time.
    const isLaidOut = table.offsetHeight > 0
    const time = performance.now() - start
    table.remove()
    // NaN would carry through Math.min into the figure, so a table without layout cannot pass for
    // a quick one.
    return isLaidOut ? time : NaN
  }
}

async function measureCalls(): Promise<Figure[]> {
  const stage = await Stage.open()
  try {
    stage.sandbox.control.centre.crowd({ calls: CALLS })
    const { page } = await stage.client('tomasz', { prepare: (context) => context.addInitScript(watchPolls) })
    await setRefreshRates(page, 500)
    await openDashboard(page, 'Live calls')
    // More than 15 polls must be there, and the last 15 are used, so at least the first is
    // dropped.
    await page.waitForFunction((count) => polls.length > count, POLLS)
    assert.ok(Number(await page.getByRole('table').getAttribute('aria-rowcount')) > CALLS)
    // Shows that the changed numbers reached the rows. Unchanged ones would leave the page less to
    // do.
    assert.match(await row(page, 'Sales').innerText(), /\+1 000\d{3}/)
    const polled = (await page.evaluate(() => polls)).slice(-POLLS)
    const scrolling: number[] = []
    // The wheel acts on what is under the pointer, so it has to be over the table first.
    await row(page, 'Sales').hover()
    for (let round = 0; round < ROUNDS; round++)
      scrolling.push(
        await longestTask(page, async () => {
          for (let turn = 0; turn < 20; turn++) await page.mouse.wheel(0, 120)
        }),
      )
    return [
      {
        name: `a poll of ${CALLS} live calls, against parsing it and writing the same cells`,
        // The quickest polls count: whatever else runs on the machine only ever adds to them.
        value:
          Math.min(...polled.map(({ measured }) => measured)) /
          Math.min(...polled.map(({ byHand }) => byHand)),
        atMost: 3,
      },
      {
        name: `scrolling ${CALLS} live calls that are polled`,
        value: median(scrolling),
        unit: 'ms',
        atMost: 50,
      },
    ]
  } finally {
    await stage.close()
  }
}

async function measureSizes(): Promise<Figure[]> {
  const stage = await Stage.open()
  try {
    const { page } = await stage.client('tomasz')
    await openDashboard(page, 'Wallboard')
    const figure = page.getByRole('region', { name: 'Idle' }).locator('.figure')
    await figure.locator('.wheel').first().waitFor()
    const figures: Figure[] = []
    for (const [width, height] of [
      [854, 550],
      [1920, 1080],
    ] as const) {
      await page.setViewportSize({ width, height })
      // At a height of 1080 a tenth is 108 px, so the figure needs a font of at least 108 px to
      // stay within 1. At 550 it needs 55.
      const size = await figure.evaluate((element) => Number.parseFloat(getComputedStyle(element).fontSize))
      figures.push({
        name: `a tenth of the window's height, against a figure's, at ${width} x ${height}`,
        value: height / 10 / size,
        atMost: 1,
      })
    }
    return figures
  } finally {
    await stage.close()
  }
}

export default async function measure(): Promise<Figure[]> {
  try {
    return [...(await measureTicks()), ...(await measureCalls()), ...(await measureSizes())]
  } finally {
    await closeSharedBrowser()
  }
}
