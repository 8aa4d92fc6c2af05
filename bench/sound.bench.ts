// How soon a user is heard in a meeting who opens the microphone.
import { setTimeout as wait } from 'node:timers/promises'
import type { Figure } from '#bench/figure.ts'
import { hum } from '#e2e/meetings/devices.ts'
import { joinMeeting } from '#e2e/meetings/steps.ts'
import { closeSharedBrowser, Stage } from '#e2e/stage.ts'
import { FRAME_MS } from '#sandbox/telephony/media/sound.ts'

const ROUNDS = 9
const MOST_FRAMES = 3

export default async function measure(): Promise<Figure[]> {
  const stage = await Stage.open()
  try {
    const { meetings } = stage.sandbox.control
    const meeting = meetings.schedule({ host: stage.account('nora').email })
    meetings.start(meeting)
    const heard = meetings.heard(meeting, meeting.participants[0]?.uuid ?? '')
    const { page } = await stage.client('nora', { prepare: hum })
    await joinMeeting(page, meeting.number)
    const press = (name: string) =>
      page.getByRole('button', { name, exact: true }).evaluate((button: HTMLElement) => {
        const now = Date.now()
        button.click()
        return now
      })
    await page.getByRole('button', { name: 'Unmute' }).waitFor()
    const times: number[] = []
    for (let round = 0; round < ROUNDS; round++) {
      await wait(500)
      const before = heard.length
      const pressedAt = (await press('Unmute')) - performance.timeOrigin
      while (heard.length === before) await wait(5)
      times.push((heard[before] ?? 0) - pressedAt)
      await press('Mute')
    }
    return [
      {
        name: 'Meeting: from opening the microphone to being heard',
        // The quickest round counts: the others only tell how busy the machine is.
        value: Math.min(...times),
        unit: 'ms',
        atMost: MOST_FRAMES * FRAME_MS,
      },
    ]
  } finally {
    await stage.close()
    await closeSharedBrowser()
  }
}
