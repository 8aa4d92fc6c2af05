// CRMs: requests that are shared, searches that run side by side, and typing in a large form.
import assert from 'node:assert/strict'
import type { Page } from 'playwright-core'
import { median, ratio, type Figure } from '#bench/figure.ts'
import { longestTask } from '#bench/longestTask.ts'
import { beginToCreate, input, openSms, panel, UNLINKED } from '#e2e/crm/steps.ts'
import { closeSharedBrowser, Stage, type Client } from '#e2e/stage.ts'
import { customers } from '#sandbox/company/outsiders.ts'
import type { ObjectField } from '#ui/crm/crm.wire.ts'

/**
 * Takes its figures from one stage in a fixed order: requests for a record that is read ten times,
 * then typing in a large form, then the time until an incoming caller is named. The first two use
 * Nora's page. The last compares Tomasz, who is given two further CRMs, with Nora as a ratio, and
 * the answers are slowed just before it. The page functions throw when what they measured did not
 * happen, so a figure cannot look good because nothing was done.
 */
const LONG_TASK_MS = 50

/** The time from the first search that leaves the page until the caller's name is on it. */
async function timeToName(stage: Stage, { page, email }: Client): Promise<number> {
  const named = await page.evaluateHandle(() => {
    // The search is the same in each round. Without clearing, find would return an earlier round's
    // request and the time would span several calls.
    performance.clearResourceTimings()
    const time = new Promise<number>((resolve) => {
      new MutationObserver((_, observer) => {
        if (!document.querySelector('.active-call')?.textContent.includes('Dana Whitfield')) return
        observer.disconnect()
        const search = performance
          .getEntriesByType('resource')
          .find(({ name }) => name.includes('q=0013125550178'))
        // With no matching request the start is NaN, and so is the result, which then fails the
        // check for 200 ms.
        resolve(performance.now() - (search?.startTime ?? NaN))
      }).observe(document.body, { subtree: true, childList: true, characterData: true })
    })
    // The promise is wrapped in an object because evaluateHandle would wait for a bare one, and
    // the call that fulfils it is rung only afterwards.
    return { time }
  })
  const call = stage.sandbox.control.calls.ring(email, { from: { ...customers.dana, name: '' } })
  const ms = await named.evaluate(({ time }) => time)
  call.hangUp()
  // A card left over from this call would satisfy the next round's observer at its first mutation.
  await page.locator('.active-call').waitFor({ state: 'hidden' })
  assert.ok(ms >= 200, 'The name came from no CRM')
  return ms
}

/** How many requests leave the page when a record is asked for ten times before the first answer has come. */
async function countReads(page: Page): Promise<number> {
  const gate = Promise.withResolvers<undefined>()
  let requests = 0
  await page.route(/objects\/contact\?id=101/, async (route) => {
    requests++
    // Requests are counted first and then held here, so that no answer can arrive while the ten
    // reads are made.
    await gate.promise
    await route.continue()
  })
  // Going to another conversation and back makes the page ask for the record anew each time.
  for (let read = 0; read < 10; read++) {
    await openSms(page, UNLINKED)
    await openSms(page, 'Marcus Bell')
    await panel(page).getByText('Loading data', { exact: true }).waitFor()
  }
  gate.resolve(undefined)
  await panel(page).getByText('Bell Marine Survey').waitFor()
  // Zero requests would pass the limit of one, so a pattern that matches nothing has to fail here.
  assert.ok(requests > 0, 'No request was seen')
  return requests
}

function largeForm(): ObjectField[] {
  const visibility = { view: true, create: true, edit: true, required: false }
  const items = Array.from({ length: 2000 }, (_, at) => ({ id: `i${at}`, value: `Item ${at}` }))
  // Field 1 alone gets the 2,000 items. For the others the spread of false adds nothing.
  return Array.from({ length: 100 }, (_, at) => ({
    id: `f${at}`,
    label: `Field ${at}`,
    type: 'string',
    logic_type: 'other',
    edit_type: 'text',
    visibility,
    ...(at === 1 && { list: { items, multiselect: false } }),
  }))
}

async function measureTyping(page: Page): Promise<Figure[]> {
  await openSms(page, UNLINKED)
  await beginToCreate(page, 'Survey')
  const picklist = panel(page).getByRole('combobox', { name: 'Field 1' })
  // The 80 ms between keys keep their work apart, so that the longest task belongs to one key and
  // not to a burst.
  const type = (text: string) => longestTask(page, () => page.keyboard.type(text, { delay: 80 }))
  const [inText, inPicklist]: [number[], number[]] = [[], []]
  for (let round = 0; round < 5; round++) {
    await input(page, 'Field 0').clear()
    inText.push(await type('Harbour'))
    assert.equal(await input(page, 'Field 0').inputValue(), 'Harbour')
    await picklist.clear()
    // The list is closed first, so that the first key has to open it.
    await picklist.press('Escape')
    await page.getByRole('listbox').waitFor({ state: 'detached' })
    inPicklist.push(await type('Item 1999'))
    // A single option left shows that the list did filter down to the typed text.
    assert.deepEqual(await page.getByRole('option').allInnerTexts(), ['Item 1999'])
    await page.keyboard.press('Escape')
  }
  return [
    { name: 'a key in a form of 100 fields', value: median(inText), unit: 'ms', atMost: LONG_TASK_MS },
    { name: 'a key in its picklist of 2,000', value: median(inPicklist), unit: 'ms', atMost: LONG_TASK_MS },
  ]
}

export default async function measure(): Promise<Figure[]> {
  const stage = await Stage.open()
  try {
    const { crm } = stage.sandbox.control
    const tidewater = crm.get('tidewater')
    tidewater.models.push({ id: 'survey', label: 'Survey', fields: largeForm() })
    // The two copies are for Tomasz's extension alone, which makes him the user with three CRMs.
    const users = new Set([stage.account('tomasz').extension])
    crm.all.push(...['second', 'third'].map((id) => ({ ...tidewater, id, name: id, users })))
    const [nora, tomasz] = await stage.clients('nora', 'tomasz')
    const requests = await countReads(nora.page)
    const typing = await measureTyping(nora.page)
    await nora.page.locator('nav').getByText('Voice').click()
    crm.answerAfter(200)
    // Three searches of 200 ms side by side still take about 200 ms, a ratio near 1. One after the
    // other they would take about 600, a ratio near 3, and miss the limit of 1.3.
    const matching = await ratio(
      5,
      () => timeToName(stage, tomasz),
      () => timeToName(stage, nora),
    )
    return [
      { name: 'requests for ten reads of one record', value: requests, unit: 'times', atMost: 1 },
      { name: 'matching with three CRMs, to one', value: matching, atMost: 1.3 },
      ...typing,
    ]
  } finally {
    await stage.close()
    await closeSharedBrowser()
  }
}
