// Who is heard in a meeting, and who never is.
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { press } from '#e2e/chat/steps.ts'
import { test } from '#e2e/journey.ts'
import { countOpenDevices, hum } from '#e2e/meetings/devices.ts'
import { joinMeeting, leaveMeeting } from '#e2e/meetings/steps.ts'
import { MeetingPath } from '#sandbox/services/meetings/paths.ts'

/** Whether the meeting is heard in the page. */
const hears = (page: Page): Promise<boolean> =>
  page.evaluate(async () => {
    const { opened } = window as unknown as { opened: unknown[] }
    const tracks = opened
      .flatMap((one) => (one instanceof RTCPeerConnection ? one.getReceivers() : []))
      .flatMap(({ track }) => (track.kind === 'audio' && track.readyState === 'live' ? track : []))
    const context = new AudioContext()
    const analyser = new AnalyserNode(context)
    for (const track of tracks) context.createMediaStreamSource(new MediaStream([track])).connect(analyser)
    await new Promise((resolve) => setTimeout(resolve, 100))
    const samples = new Float32Array(analyser.fftSize)
    analyser.getFloatTimeDomainData(samples)
    await context.close()
    return Math.max(...samples) > 0.02
  })

test('who is muted is never heard, whatever changes meanwhile, and who speaks is', async ({ stage }) => {
  const { meetings } = stage.sandbox.control
  const emails = ['nora', 'tomasz'].map((mailbox) => stage.account(mailbox).email)
  const meeting = meetings.schedule({ host: emails[0]!, guests: emails })
  meetings.start(meeting)
  const uuid = meeting.participants.find(({ email }) => email === emails[0])?.uuid ?? ''
  const heard = meetings.heard(meeting, uuid)
  const [nora, tomasz] = await Promise.all(
    ['nora', 'tomasz'].map(async (mailbox) => {
      const { page } = await stage.client(mailbox, { prepare: hum })
      await joinMeeting(page, meeting.number)
      await page.getByRole('button', { name: 'Unmute' }).waitFor()
      return page
    }),
  )
  const choose = async (entry: string) => {
    await press(nora!, 'Select microphone')
    await nora!.getByRole('menuitem', { name: entry }).click()
  }
  await choose('Noise suppression')
  await choose('Fake Audio Input 1')
  meetings.cut(emails[0]!, MeetingPath.SIP)
  expect([heard.length, await hears(tomasz!)]).toEqual([0, false])

  await press(nora!, 'Unmute')
  await expect.poll(() => hears(tomasz!)).toBe(true)
  await press(nora!, 'Mute')
  const mutedAt = performance.now()
  await expect.poll(() => hears(tomasz!)).toBe(false)
  for (const page of [nora!, tomasz!]) {
    await leaveMeeting(page)
    await expect.poll(() => countOpenDevices(page)).toBe(0)
  }
  expect(heard.at(-1)).toBeLessThan(mutedAt + 200)
})
