// A meeting's pictures, against a bare page that does nothing but show the same ones: how soon the first one moves, and
// what a grid of twelve costs the whole browser.
import assert from 'node:assert/strict'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { BrowserContext, Page } from 'playwright-core'
import { build, type Rolldown } from 'vite'
import { median, type Figure } from '#bench/figure.ts'
import { childStartedWith, familyOf, processorTime } from '#bench/processes.ts'
import { openBrowser } from '#e2e/browser.ts'
import { press } from '#e2e/chat/steps.ts'
import { openMeetings, openPreJoin } from '#e2e/meetings/steps.ts'
import { closeSharedBrowser, Stage } from '#e2e/stage.ts'
import type { PlayedPerson } from '#sandbox/control/playedPerson.ts'

const ROUNDS = 5
const OTHERS = 11
const WATCHED_SECONDS = 12
/** A browser that has just opened a page has chores of its own. */
const SETTLING_MS = 5000

declare global {
  /** The milliseconds from the answer to the request to join until a picture moves. */
  var firstPicture: Promise<number>
}

/** Before a page opens, prepares it to measure `firstPicture`. */
const noteTimes = (context: BrowserContext) =>
  context.addInitScript(() => {
    let joinedAt = 0
    const first = Promise.withResolvers<number>()
    globalThis.noteJoin = () => void (joinedAt = performance.now())
    globalThis.firstPicture = first.promise
    window.WebSocket = class extends WebSocket {
      constructor(address: string | URL, protocols?: string | string[]) {
        super(address, protocols)
        this.addEventListener('message', ({ data }) => {
          if (typeof data === 'string' && data.includes('"vc_ws_url"')) noteJoin()
        })
      }
    }
    const noteFrame = ({ target }: Event) => {
      const video = target as HTMLVideoElement
      video.requestVideoFrameCallback(() => first.resolve(performance.now() - joinedAt))
    }
    document.addEventListener('loadeddata', noteFrame, true)
  })

async function bundleBarePage(): Promise<string> {
  const result = (await build({
    configFile: false,
    logLevel: 'error',
    define: { 'process.env.NODE_ENV': '"production"' },
    build: {
      write: false,
      lib: { entry: join(import.meta.dirname, 'video/bareRoom.ts'), formats: ['es'], fileName: 'bare' },
    },
  })) as Rolldown.RolldownOutput[]
  const [file] = result[0]?.output ?? []
  assert.ok(file?.type === 'chunk')
  return file.code
}

async function openBarePage(page: Page, script: string, number: string): Promise<void> {
  await page.route('**/bare.html', (route) =>
    route.fulfill({ contentType: 'text/html', body: '<body><script type="module" src="/bare.js"></script>' }),
  )
  await page.route('**/bare.js', (route) => route.fulfill({ contentType: 'text/javascript', body: script }))
  await page.goto('/bare.html')
  await page.evaluate((wanted) => globalThis.showMeeting(wanted), number)
}

async function untilAllMove(page: Page): Promise<void> {
  const playing = () =>
    page.evaluate(
      () => [...document.querySelectorAll('video')].filter(({ readyState }) => readyState > 2).length,
    )
  while ((await playing()) < OTHERS) await wait(100)
}

/**
 * The people talk in turn. Answers the shares of a core that the browsers take meanwhile, side by side, since the same work
 * takes longer on a busy machine.
 */
async function watch(browsers: number[], people: readonly PlayedPerson[]): Promise<number[]> {
  const times = () => browsers.map((pid) => processorTime(familyOf(pid)))
  const before = times()
  for (let second = 0; second < WATCHED_SECONDS; second++) {
    const speaker = people[second % OTHERS]
    speaker?.speak()
    await wait(1000)
    speaker?.hush()
  }
  return times().map((time, browser) => (time - (before[browser] ?? NaN)) / 1000 / WATCHED_SECONDS)
}

export default async function measure(): Promise<Figure[]> {
  const script = await bundleBarePage()
  const stage = await Stage.open()
  try {
    const { chat, meetings } = stage.sandbox.control
    chat.startWith({ chats: 1, messages: 1 })
    const meeting = meetings.schedule({ host: stage.account('nora').email, is_public: 1 })
    meetings.start(meeting)
    const { page } = await stage.client('nora', { prepare: noteTimes })
    const people = meetings.people(meeting, OTHERS)

    const own = []
    const bare = []
    for (let round = 0; round < ROUNDS; round++) {
      await page.reload()
      await openMeetings(page, 'join')
      await openPreJoin(page, meeting.number)
      await wait(1000)
      await press(page, 'Join')
      own.push(await page.evaluate(() => globalThis.firstPicture))
      if (round < ROUNDS - 1) await press(page, 'Leave')
      const other = await stage.visitor({ prepare: noteTimes })
      await openBarePage(other, script, meeting.number)
      bare.push(await other.evaluate(() => globalThis.firstPicture))
      await other.close()
    }

    await press(page, 'Switch to the grid')
    const beside = await openBrowser(stage.sandbox)
    await noteTimes(beside.context)
    const other = await beside.context.newPage()
    await other.setViewportSize({ width: 1280, height: 800 })
    await openBarePage(other, script, meeting.number)
    await Promise.all([page, other].map(untilAllMove))
    const browsers = ['playwright_', 'varnok-browser-'].map(childStartedWith)
    await wait(SETTLING_MS)
    const [sounding = NaN, silent = NaN] = await watch(browsers, people)
    await press(page, 'Select microphone')
    await page.getByRole('menuitem', { name: 'Leave audio' }).click()
    await wait(SETTLING_MS)
    const [grid = NaN, bareGrid = NaN] = await watch(browsers, people)
    await beside.close()
    return [
      { name: 'first moving picture after joining', value: median(own) / median(bare), atMost: 1.3 },
      { name: 'the same', value: median(own), unit: 'ms' },
      { name: 'a grid of twelve in the whole browser', value: grid / bareGrid, atMost: 1.7 },
      { name: 'the same', value: grid * 100, unit: '% of a core' },
      { name: "the same with the meeting's sound", value: sounding / silent },
    ]
  } finally {
    await stage.close()
    await closeSharedBrowser()
  }
}
