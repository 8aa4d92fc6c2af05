// Whether a large conference keeps the page free, and how soon a large directory gives its suggestions.
import assert from 'node:assert/strict'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { median, type Figure } from '#bench/figure.ts'
import { call, command, ready } from '#e2e/calls/screen.ts'
import { closeSharedBrowser, Stage } from '#e2e/stage.ts'

const MEMBERS = 50
const TALKING_EVENTS = 50

/** The longest that the page's thread is busy without a break during the time. */
const longestTask = (page: Page, ms: number): Promise<number> =>
  page.evaluate(async (lasting) => {
    // A timer of zero comes back once the thread is free, so the gap between two turns covers
    // whatever ran in between. Tasks that run back to back before the timer's turn add up to one
    // gap.
    let longest = 0
    for (let last = performance.now(), end = last + lasting; last < end;) {
      await new Promise((resolve) => setTimeout(resolve))
      longest = Math.max(longest, performance.now() - last)
      last = performance.now()
    }
    return longest
  }, ms)

async function largeConference(stage: Stage, page: Page, email: string): Promise<number> {
  const { control } = stage.sandbox
  const push = (event: { event: string }) => control.push(email, { type: 'event', ...event })
  control.calls.confer(email)
  const rows = page.locator('.participant')
  await page.getByText('Busy').waitFor()
  const uid = control.calls.of(email)[0]?.confid ?? ''
  // Fills the conference up to 50 rows. With 3 members there already, 47 guests join, numbered
  // 5551000 to 5551046.
  const guests = Array.from({ length: MEMBERS - (await rows.count()) }, (_, at) => String(5_551_000 + at))
  for (const num of guests) {
    const joining = {
      event: 'event_conf_join',
      uid,
      participant_uid: num,
      number: '8100',
      num,
      name: `Guest ${num}`,
    }
    push(joining)
  }
  // Rows are counted from 0, so this waits for the fiftieth. The second after it keeps the work of
  // joining out of the measurement.
  await rows.nth(MEMBERS - 1).waitFor()
  await sleep(1000)

  // Started without await, so that it watches the page for five seconds while the loop below sends
  // its events.
  const measured = longestTask(page, TALKING_EVENTS * 100)
  // Each guest in turn speaks until five more have begun.
  for (let at = 0; at < TALKING_EVENTS; at++) {
    // The events go in rounds of ten: five guests are switched on, then the same five off. Event 2
    // switches guest 2 on and event 7 switches him off; event 12 is the start of guest 5 + 2 = 7.
    // The last one, event 49, switches guest 24 off.
    const isStart = at % 10 < 5
    const participant_uid = guests[Math.floor(at / 10) * 5 + (at % 5)]
    const talking = { event: 'event_conf_talking', uid, participant_uid, talking: isStart ? 'on' : 'off' }
    push(talking)
    await sleep(100)
  }
  const longest = await measured
  // With more than 25 guests, the loop has not touched the last one. His sign can then come only
  // from this event, which proves that the page still follows what it is told.
  const last = { event: 'event_conf_talking', uid, participant_uid: guests.at(-1), talking: 'on' }
  push(last)
  await rows
    .filter({ hasText: guests.at(-1) })
    .locator('.speaking')
    .waitFor()
  assert.equal(await rows.count(), MEMBERS)
  control.calls.hangUp(email)
  return longest
}

/** For several keys, the milliseconds from the key until the list of suggestions is laid out. */
async function suggestionTimes(page: Page): Promise<number[]> {
  // The field for adding somebody is reached from a running call, so one has to be made first.
  await call(page, '300')
  await command(page, 'Add').click()
  await page.locator('#add-user-input:focus').waitFor()
  const times: number[] = []
  // Three words grow digit by digit. Each entry replaces the whole text of the field, so '2' after
  // '123' starts a new search.
  for (const typed of ['1', '12', '123', '2', '20', '204', '3', '34', '345']) {
    const { ms, extensions } = await page
      .locator('#add-user-input')
      .evaluate(async (field: HTMLInputElement, text) => {
        const start = performance.now()
        field.value = text
        field.dispatchEvent(new Event('input'))
        // Lets the microtasks run that the input event has queued, so a list that is redrawn in
        // one of them is already in the document.
        await Promise.resolve()
        const shown = [...document.querySelectorAll<HTMLElement>('.suggestions .extension')]
        // Reading offsetWidth forces the browser to lay the page out at once, which brings the
        // cost of the layout into the measured time.
        const laidOut = shown.filter(({ offsetWidth }) => offsetWidth > 0)
        return { ms: performance.now() - start, extensions: laidOut.map(({ textContent }) => textContent) }
      }, typed)
    // An empty list, or one left over from other digits, would be quick to measure and mean
    // nothing. Hence there must be one to ten suggestions, and each must contain what was typed.
    assert.ok(extensions.length > 0 && extensions.length <= 10, `Suggestions for ${typed}`)
    assert.ok(extensions.every((extension) => extension.includes(typed)))
    times.push(ms)
  }
  return times
}

export default async function measure(): Promise<Figure[]> {
  const stage = await Stage.open({ crowd: 5000 })
  try {
    const { page, email } = await stage.client('nora')
    await ready(page)
    const longest = await largeConference(stage, page, email)
    const times = await suggestionTimes(page)
    return [
      {
        name: 'Longest task with 50 members, ten talking events a second',
        value: longest,
        unit: 'ms',
        atMost: 50,
      },
      {
        name: 'Suggestions from 5,000 contacts, slowest key',
        value: Math.max(...times),
        unit: 'ms',
        atMost: 16.7,
      },
      { name: 'Suggestions from 5,000 contacts, median key', value: median(times), unit: 'ms' },
    ]
  } finally {
    await stage.close()
    await closeSharedBrowser()
  }
}
