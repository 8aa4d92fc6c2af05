// An hour in a meeting of twelve, played fast: whether the page holds more at its end than after the first tenth.
import assert from 'node:assert/strict'
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import type { Figure } from '#bench/figure.ts'
import { installSteps } from '#bench/inPage.ts'
import { growth, installListenerCount, leftovers, type Leftovers } from '#bench/leftovers.ts'
import { joinMeeting } from '#e2e/meetings/steps.ts'
import { closeSharedBrowser, Stage } from '#e2e/stage.ts'
import type { StoredMeeting } from '#sandbox/meetings/meetings.ts'
import { MeetingPath } from '#sandbox/meetings/paths.ts'

const OTHERS = 11
const MINUTES = 60
const MINUTES_BETWEEN_LOST_LINKS = 5
/** For so long the SIP library keeps a call whose link was lost. */
const SETTLING_MS = 35_000
const LINKS = [MeetingPath.ROOM, MeetingPath.SCREENS, MeetingPath.SIP, MeetingPath.XMPP]

interface Hour {
  stage: Stage
  email: string
  page: Page
  meeting: StoredMeeting
}

/** Everybody speaks. One shares a screen, one turns the camera off and on, and one goes and comes back. */
async function talk({ stage, meeting }: Hour, minute: number): Promise<void> {
  const { meetings } = stage.sandbox.control
  const people = meetings.people(meeting, OTHERS)
  const [presenter, shy, restless] = people
  presenter?.share(true)
  shy?.camera(false)
  restless?.leave()
  for (const person of people.slice(3)) {
    person.speak()
    person.react('heart')
    await wait(30)
    person.hush()
  }
  presenter?.share(false)
  shy?.camera(true)
  shy?.raise(minute % 2 === 0)
  meetings.people(meeting, OTHERS)
  presenter?.write(`That was minute ${minute}`)
}

/** Does all that the user does within a minute, and returns to the view in which it began. */
const act = (page: Page, minute: number): Promise<void> =>
  page.evaluate(async (text) => {
    await pressButton('Chat')
    await until(() => document.querySelector('.side-panel')?.textContent.includes(text))
    await pressButton('Participants')
    await pressButton('Participants')
    await pressButton('Unmute')
    await pressButton('Mute')
    await pressButton('Video')
    await pressButton('Switch to the list')
    await pressButton('Compact view')
    await pressButton('Expand')
    await pressButton('Video')
    await pressButton('Switch to the grid')
  }, `That was minute ${minute}`)

/** Waits until the grid is in view and everybody moves in it. */
const everybodyMoves = (page: Page): Promise<number> =>
  page.evaluate(async (count) => {
    const moving = () =>
      [...document.querySelectorAll<HTMLVideoElement>('.participant-tile video')].filter(
        (video) => video.checkVisibility() && video.readyState > video.HAVE_CURRENT_DATA,
      )
    return until(() => moving().length >= count)
  }, OTHERS)

async function play(hour: Hour, from: number, to: number): Promise<Leftovers> {
  const { stage, email, page } = hour
  for (let minute = from; minute < to; minute++) {
    await talk(hour, minute)
    await act(page, minute)
    if ((minute + 1) % MINUTES_BETWEEN_LOST_LINKS === 0)
      for (const link of LINKS) stage.sandbox.control.meetings.cut(email, link)
    await everybodyMoves(page)
  }
  await wait(SETTLING_MS)
  return leftovers(page)
}

export default async function measure(): Promise<Figure[]> {
  const stage = await Stage.open()
  try {
    const { chat, meetings } = stage.sandbox.control
    chat.startWith({ chats: 1, messages: 1 })
    const meeting = meetings.schedule({ host: stage.account('nora').email })
    meetings.start(meeting)
    const { page, email, errors } = await stage.client('nora', {
      prepare: (context) => context.addInitScript(installListenerCount),
    })
    meetings.people(meeting, OTHERS)
    await joinMeeting(page, meeting.number)
    await page.evaluate(installSteps)
    await page.evaluate(() => pressButton('Switch to the grid'))
    const hour = { stage, email, page, meeting }
    const early = await play(hour, 0, MINUTES / 10)
    const late = await play(hour, MINUTES / 10, MINUTES)
    assert.deepEqual(errors, [])
    return growth('hour', early, late)
  } finally {
    await stage.close()
    await closeSharedBrowser()
  }
}
