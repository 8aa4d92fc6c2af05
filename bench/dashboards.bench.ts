// The dashboards of a contact centre with 500 agents and 500 conversations: how long each second keeps the page busy.
import assert from 'node:assert/strict'
import { setTimeout as sleep } from 'node:timers/promises'
import { median, type Figure } from '#bench/figure.ts'
import { longestTask } from '#bench/longestTask.ts'
import { openDashboard, row } from '#e2e/dashboards/steps.ts'
import { closeSharedBrowser, Stage } from '#e2e/stage.ts'

const ROUNDS = 7
const FRAME_MS = 1000 / 60

export default async function measure(): Promise<Figure[]> {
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
      await sleep(2000)
      const rounds: number[] = []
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
    await closeSharedBrowser()
  }
}
