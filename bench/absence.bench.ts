// With a history of 200,000 messages: how soon a text leaves, and what thousands of missed messages add to a sign-in.
import assert from 'node:assert/strict'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { awaitHistory, CHATS, inLargeCompany, signInOnce } from '#bench/day/workplace.ts'
import { median, percentile95, ratio, type Figure } from '#bench/figure.ts'
import { composer, messages, openChat } from '#e2e/chat/steps.ts'
import type { Stage } from '#e2e/stage.ts'

const MISSED = 5000
const TEXTS = 30
const ROUNDS = 3
const FRAME_MS = 1000 / 60
/** The program needs this long to store what it was told and to come to rest. */
const SETTLING_MS = 5000
const PATIENCE_MS = 180_000
/** The pause between two texts: nobody writes them faster. */
const WRITING_MS = 700

/** Milliseconds from each Enter until its text is handed to the socket. */
const watchSocket = (page: Page) =>
  page.evaluateHandle(() => {
    const times: number[] = []
    let entered = 0
    addEventListener('keydown', ({ key, timeStamp }) => key === 'Enter' && (entered = timeStamp), true)
    const { prototype } = WebSocket
    const send = Reflect.get(prototype, 'send') as (data: unknown) => void
    prototype.send = function (data) {
      if (typeof data === 'string' && data.includes('"chat_action_send_msg"'))
        times.push(performance.now() - entered)
      send.call(this, data)
    }
    return times
  })

type Watch = Awaited<ReturnType<typeof watchSocket>>

async function write(page: Page, sent: Watch, text: string): Promise<void> {
  const before = await sent.evaluate(({ length }) => length)
  await composer(page).fill(text)
  await composer(page).press('Enter')
  await page.waitForFunction(([times, count]) => times.length > count, [sent, before] as const)
}

/** Waits until the browser edition's file holds what the page does. */
async function awaitFile(page: Page): Promise<void> {
  const sizes = () =>
    page.evaluate(async () => {
      const found: number[] = []
      for await (const entry of (await navigator.storage.getDirectory()).values())
        if (entry.kind === 'file') found.push((await entry.getFile()).size)
      return found.join()
    })
  for (let [before, now] = ['', await sizes()]; before !== now; [before, now] = [now, await sizes()])
    await sleep(SETTLING_MS)
}

/** Clicks as soon as there is something to click: the browser driver's own click would wait for the page to rest. */
async function clickFirst(page: Page, selector: string, text = ''): Promise<void> {
  const click = ([wanted, label]: readonly [string, string]) => {
    const found = [...document.querySelectorAll(wanted)].find((one) => one.textContent.includes(label))
    return found?.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true })) !== undefined
  }
  await page.waitForFunction(click, [selector, text] as const, { timeout: PATIENCE_MS, polling: 10 })
}

/** One of the two editions of the program. Its page is signed in by the token of the last one. */
interface Edition {
  open(): Promise<Page>
  close(): Promise<void>
}

/** From the program's start until the last message can be read and an answer is on its way. */
async function comeBack(edition: Edition, last: string): Promise<number> {
  const started = performance.now()
  const page = await edition.open()
  const sent = await watchSocket(page)
  await clickFirst(page, 'nav .lucide-message-square')
  await clickFirst(page, '#conversationsSidebar .row-name', `Group ${CHATS}`)
  await messages(page).locator(`[data-message-id="${last}"]`).waitFor({ timeout: PATIENCE_MS })
  await write(page, sent, 'Back again')
  const took = performance.now() - started
  await sleep(SETTLING_MS)
  await edition.close()
  return took
}

function miss({ sandbox }: Stage, count: number): string {
  const { chat } = sandbox.control
  for (let at = 1; at < count; at++) chat.say('tomasz', `group-${1 + ((at * 97) % CHATS)}`, `Missed ${at}`)
  return chat.say('tomasz', `group-${CHATS}`, 'The last one')
}

async function figures(stage: Stage, edition: Edition, name: string): Promise<Figure[]> {
  const times: number[] = []
  const afterMissing = async (count: number) => {
    const last = miss(stage, count)
    times.push(await comeBack(edition, last))
    return times.at(-1) ?? NaN
  }
  const slowdown = await ratio(
    ROUNDS,
    () => afterMissing(MISSED),
    () => afterMissing(1),
  )
  const page = await edition.open()
  await awaitHistory(page)
  await openChat(page, `Group ${CHATS}`)
  await sleep(SETTLING_MS)
  const sent = await watchSocket(page)
  for (let text = 0; text < TEXTS; text++) {
    await write(page, sent, `Text ${text}`)
    await sleep(WRITING_MS)
  }
  const frames = (await sent.jsonValue()).map((ms) => ms / FRAME_MS)
  await edition.close()
  assert.equal(frames.length, TEXTS)
  return [
    {
      name: `${name}: from Enter to the socket, 95th percentile`,
      value: percentile95(frames),
      unit: 'frames',
      atMost: 3,
    },
    {
      name: `${name}: from a start to an answer after ${MISSED} missed messages, against one`,
      value: slowdown,
      atMost: 3,
    },
    {
      name: `${name}: the slower of the two`,
      value: median(times.filter((_, at) => at % 2 === 0)),
      unit: 'ms',
    },
  ]
}

async function inBrowser(stage: Stage): Promise<Figure[]> {
  const { page } = await stage.client('nora')
  await awaitHistory(page)
  await awaitFile(page)
  const context = page.context()
  await page.close()
  const edition: Edition = {
    async open() {
      const next = await context.newPage()
      await next.goto('/')
      return next
    },
    close: async () => {
      await Promise.all(context.pages().map((one) => one.close()))
    },
  }
  return figures(stage, edition, 'browser')
}

async function onDesktop(stage: Stage): Promise<Figure[]> {
  const home = await signInOnce(stage)
  let close = () => Promise.resolve()
  const edition: Edition = {
    async open() {
      const program = await stage.program({ home })
      close = () => program.stop({ keepHome: true })
      return program.page
    },
    close: () => close(),
  }
  return figures(stage, edition, 'desktop')
}

export default async function measure(): Promise<Figure[]> {
  return [...(await inLargeCompany(inBrowser)), ...(await inLargeCompany(onDesktop))]
}
