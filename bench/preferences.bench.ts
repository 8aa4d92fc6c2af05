// What the level meter costs, whether the audio page leaves anything open, and whether the ring volume touches a call.
import assert from 'node:assert/strict'
import type { Page } from 'playwright-core'
import type { Figure } from '#bench/figure.ts'
import { Phone } from '#e2e/calls/phone.ts'
import { levelMoves, openSettings, watchAudioUse } from '#e2e/preferences/steps.ts'
import { closeSharedBrowser, Stage } from '#e2e/stage.ts'

const METER_MS = 10_000
const VISITS = 50

async function longTasksOfMeter(page: Page): Promise<number> {
  await openSettings(page, 'Audio')
  await levelMoves(page)
  const { longTasks, moves } = await page.getByRole('meter').evaluate(async (meter, ms) => {
    const seen = { longTasks: 0, moves: 0 }
    new PerformanceObserver((list) => (seen.longTasks += list.getEntries().length)).observe({
      type: 'longtask',
    })
    new MutationObserver(() => seen.moves++).observe(meter, { attributeFilter: ['aria-valuenow'] })
    await new Promise((resolve) => setTimeout(resolve, ms))
    return seen
  }, METER_MS)
  assert.ok(moves > 10, 'The level did not move')
  return longTasks
}

async function leftByVisits(page: Page): Promise<number> {
  await openSettings(page, 'Alerts')
  await page.evaluate(watchAudioUse)
  for (let visit = 0; visit < VISITS; visit++) {
    await openSettings(page, 'Audio')
    // Every second visit ends without waiting for the microphone.
    if (visit % 2 === 0) await page.locator('.sign.active').waitFor()
    await openSettings(page, 'Alerts')
  }
  // An audio context takes a moment to close, and the last microphone to arrive.
  await page.waitForTimeout(1000)
  assert.equal(await page.evaluate(() => audioWatch.captures), VISITS)
  return Object.values(await page.evaluate(() => audioWatch.left())).reduce((sum, count) => sum + count)
}

async function capturesOfRingVolume(phone: Phone): Promise<number> {
  const { page } = phone
  await phone.dial('300')
  await page.waitForFunction(() => [...probe.connections].some((one) => one.connectionState === 'connected'))
  await openSettings(page, 'Phone')
  const before = await page.evaluate(() => audioWatch.captures)
  const slider = page.getByRole('slider')
  await slider.hover()
  await page.mouse.down()
  await page.mouse.move(0, 300, { steps: 40 })
  await page.mouse.up()
  assert.equal(await page.locator('#ringtone').evaluate(({ volume }: HTMLAudioElement) => volume), 0)
  return (await page.evaluate(() => audioWatch.captures)) - before
}

export default async function measure(): Promise<Figure[]> {
  const stage = await Stage.open()
  try {
    const phone = await Phone.signIn(stage, 'nora')
    const none = { unit: 'times', atMost: 0 } as const
    return [
      {
        name: 'Tasks over 50 ms in 10 s of the level meter',
        value: await longTasksOfMeter(phone.page),
        ...none,
      },
      {
        name: `Contexts, streams and timers left by ${VISITS} visits to the audio page`,
        value: await leftByVisits(phone.page),
        ...none,
      },
      {
        name: 'Microphones opened by dragging the ring volume in a call',
        value: await capturesOfRingVolume(phone),
        ...none,
      },
    ]
  } finally {
    await stage.close()
    await closeSharedBrowser()
  }
}
