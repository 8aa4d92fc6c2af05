// A meeting's pictures, against a bare page that does nothing but show the same ones: how soon the first one moves, and
// how busy a grid of twelve keeps the page's thread.
import assert from 'node:assert/strict'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { BrowserContext, Page } from 'playwright-core'
import { build, type Rolldown } from 'vite'
import { median, type Figure } from '#bench/figure.ts'
import { press } from '#e2e/chat/steps.ts'
import { openMeetings, openPreJoin } from '#e2e/meetings/steps.ts'
import { closeSharedBrowser, Stage } from '#e2e/stage.ts'
import type { PlayedPerson } from '#sandbox/control/playedPerson.ts'

const ROUNDS = 5
const OTHERS = 11
const WATCHED_SECONDS = 12

declare global {
  /** From the answer to the joining until a picture moves. */
  var firstPicture: Promise<number>
}

/** Before each page opens. */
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

async function openBarePage(stage: Stage, script: string, number: string): Promise<Page> {
  const page = await stage.visitor({ prepare: noteTimes })
  await page.route('**/bare.html', (route) =>
    route.fulfill({ contentType: 'text/html', body: '<body><script type="module" src="/bare.js"></script>' }),
  )
  await page.route('**/bare.js', (route) => route.fulfill({ contentType: 'text/javascript', body: script }))
  await page.goto('/bare.html')
  await page.evaluate((wanted) => globalThis.showMeeting(wanted), number)
  return page
}

/**
 * Processor time of the page's thread, in seconds. What its start and the joining have left is cleared away before: at some
 * time that takes as long as many seconds of the meeting.
 */
async function followThread(page: Page): Promise<() => Promise<number>> {
  const session = await page.context().newCDPSession(page)
  await session.send('HeapProfiler.collectGarbage')
  await session.send('Performance.enable', { timeDomain: 'threadTicks' })
  return async () => {
    const { metrics } = await session.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'TaskDuration')?.value ?? NaN
  }
}

/**
 * They talk in turn. Answers the share of the time in which the page's thread works.
 * @param turn in seconds
 */
async function watch(page: Page, people: readonly PlayedPerson[], turn: number): Promise<number> {
  const playing = () =>
    page.evaluate(
      () => [...document.querySelectorAll('video')].filter(({ readyState }) => readyState > 2).length,
    )
  while ((await playing()) < OTHERS) await wait(100)
  const worked = await followThread(page)
  await wait(1000)
  const before = await worked()
  for (let turns = 0; turns < WATCHED_SECONDS / turn; turns++) {
    const speaker = people[turns % OTHERS]
    speaker?.speak()
    await wait(turn * 1000)
    speaker?.hush()
  }
  return ((await worked()) - before) / WATCHED_SECONDS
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
      const other = await openBarePage(stage, script, meeting.number)
      bare.push(await other.evaluate(() => globalThis.firstPicture))
      await other.close()
    }

    await press(page, 'Switch to the grid')
    const busy = await watch(page, people, 1)
    const calm = await watch(page, people, 4)
    await press(page, 'Leave')
    const other = await openBarePage(stage, script, meeting.number)
    const bareBusy = await watch(other, people, 1)
    const bareCalm = await watch(other, people, 4)
    return [
      { name: 'first moving picture after joining', value: median(own) / median(bare), atMost: 1.3 },
      { name: 'the same', value: median(own), unit: 'ms' },
      { name: 'work of the thread with twelve tiles', value: busy / bareBusy, atMost: 1.5 },
      { name: 'the same', value: busy * 100, unit: '% of a core' },
      { name: 'the same where each talks for four seconds', value: calm / bareCalm },
    ]
  } finally {
    await stage.close()
    await closeSharedBrowser()
  }
}
