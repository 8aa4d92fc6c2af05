// A meeting of twelve in the grid, in which somebody else speaks each second: how many frames of the others reach the eye,
// beside the same tracks in bare `<video>` elements.
import assert from 'node:assert/strict'
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { ratio, type Figure } from '#bench/figure.ts'
import { press } from '#e2e/chat/steps.ts'
import { joinMeeting } from '#e2e/meetings/steps.ts'
import { closeSharedBrowser, Stage } from '#e2e/stage.ts'

const OTHERS = 11
const SECONDS = 5
/** The page has to show so many frames. The films have 15 a second, of which a busy machine shows fewer. */
const LEAST_FRAMES = OTHERS * SECONDS * 3

/** Counts the frames of all pictures that the page shows within five seconds. */
async function countFrames(page: Page): Promise<number> {
  const frames = await page.evaluate(async (ms) => {
    const videos = [...document.querySelectorAll('video')].filter((video) => video.checkVisibility())
    const presented = () =>
      Promise.all(
        videos.map(
          (video) =>
            new Promise<number>((resolve) => {
              video.requestVideoFrameCallback((_, { presentedFrames }) => resolve(presentedFrames))
            }),
        ),
      )
    const before = await presented()
    await new Promise((resolve) => setTimeout(resolve, ms))
    const after = await presented()
    return after.reduce((sum, count, at) => sum + count - (before[at] ?? 0), 0)
  }, SECONDS * 1000)
  assert.ok(frames > LEAST_FRAMES, `Only ${frames} frames were shown`)
  return frames
}

/** Counts the same for bare `<video>` elements in the program's place. */
async function countBareFrames(page: Page): Promise<number> {
  await page.evaluate(() => {
    const bare = document.createElement('div')
    bare.id = 'bare'
    for (const { srcObject } of document.querySelectorAll('video')) {
      if (!srcObject) continue
      const video = document.createElement('video')
      Object.assign(video, { srcObject, autoplay: true, muted: true, width: 300 })
      bare.append(video)
    }
    document.body.append(bare)
    document.body.classList.add('is-bare')
  })
  await wait(500)
  const frames = await countFrames(page)
  await page.evaluate(() => {
    document.querySelector('#bare')?.remove()
    document.body.classList.remove('is-bare')
  })
  await wait(500)
  return frames
}

export default async function measure(): Promise<Figure[]> {
  const stage = await Stage.open()
  try {
    const { chat, meetings } = stage.sandbox.control
    chat.startWith({ chats: 1, messages: 1 })
    const meeting = meetings.schedule({ host: stage.account('nora').email })
    meetings.start(meeting)
    const { page } = await stage.client('nora')
    const people = meetings.people(meeting, OTHERS)
    await joinMeeting(page, meeting.number)
    await press(page, 'Switch to the grid')
    await page.locator('.participant-tile').nth(OTHERS).waitFor()
    await page.addStyleTag({ content: '.is-bare > #app { display: none !important }' })
    await wait(2000)

    let turn = 0
    const talk = setInterval(() => {
      people[turn % OTHERS]?.hush()
      people[++turn % OTHERS]?.speak()
    }, 1000)
    const bareToGrid = await ratio(
      3,
      () => countBareFrames(page),
      () => countFrames(page),
    )
    clearInterval(talk)
    return [{ name: 'frames of bare pictures, to those in the grid', value: bareToGrid, atMost: 1.05 }]
  } finally {
    await stage.close()
    await closeSharedBrowser()
  }
}
