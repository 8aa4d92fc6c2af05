// What the chat screens cost with 2,000 conversations: at rest, while people type, under a flood, and over many switches.
import assert from 'node:assert/strict'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import type { Figure } from '#bench/figure.ts'
import { installSteps } from '#bench/inPage.ts'
import { installListenerCount, leftovers } from '#bench/leftovers.ts'
import { messages, openChat, openChatTab, row, sidebar } from '#e2e/chat/steps.ts'
import { closeSharedBrowser, Stage } from '#e2e/stage.ts'
import type { ChatControl } from '#sandbox/control/chat.ts'
import { ChatActions } from '#ui/chat/chat.wire.ts'

const CHATS = 2000
/** How many messages the flood has: one every 50 ms, for ten seconds. */
const FLOOD = 200
/**
 * The chat that stays open during the measurements at rest and of typing.
 */
const OPEN = `group-${CHATS}`

/**
 * What is counted between two calls of takeActivity, except for the animations, which are those
 * present at the moment of the call.
 */
interface Activity {
  /** Changes outside the rows of the list and the typing line. */
  otherChanges: number
  typingChanges: number
  frames: number
  animations: number
  sorts: number
  longTasks: number[]
}

declare global {
  /** Gives what has happened since it was last called. */
  var takeActivity: () => Activity
}

function installProbe(): void {
  const nothing = (): Activity => ({
    otherChanges: 0,
    typingChanges: 0,
    frames: 0,
    animations: 0,
    sorts: 0,
    longTasks: [],
  })
  // Replaced and not emptied when it is taken, so the caller's copy stays as it was. The observers
  // and proxies below look the variable up anew each time and so count into the new one.
  let activity = nothing()
  globalThis.takeActivity = () => {
    const taken = { ...activity, animations: document.getAnimations().length }
    activity = nothing()
    return taken
  }
  new MutationObserver((changes) => {
    for (const { target } of changes) {
      // When a text changes, the target is a text node, which has no closest(), so its parent
      // stands in.
      const element = target instanceof Element ? target : target.parentElement
      // A row that is added, removed or moved is a change of the list around it, not of the row,
      // and so lands in otherChanges. That is how a reordered list shows up while people type.
      activity[element?.closest('.conversation-row, .typing') ? 'typingChanges' : 'otherChanges']++
    }
  }).observe(document.querySelector('main') ?? document, {
    subtree: true,
    childList: true,
    attributes: true,
    characterData: true,
  })
  // The browser reports tasks from 50 ms on under this type.
  new PerformanceObserver((tasks) =>
    activity.longTasks.push(...tasks.getEntries().map(({ duration }) => duration)),
  ).observe({ type: 'longtask' })
  // Passes on the handle that the browser returns, so that a frame can still be cancelled.
  globalThis.requestAnimationFrame = new Proxy(requestAnimationFrame, {
    apply: (request, _, [callback]: [FrameRequestCallback]) => (activity.frames++, request(callback)),
  })
  // Covers sorting in place as well as sorting into a copy. Lists of up to 1,000 entries don't
  // count, which leaves out small ones but not the 2,000 conversations.
  for (const name of ['sort', 'toSorted'] as const)
    Reflect.set(
      Array.prototype,
      name,
      new Proxy(Array.prototype[name], {
        apply(sort, list: unknown[], given): unknown {
          if (list.length > 1000) activity.sorts++
          return Reflect.apply(sort, list, given)
        },
      }),
    )
}

/**
 * The first reading is thrown away: it sets the counts back to nothing, so the second holds what
 * happened during the work.
 */
async function during(page: Page, work: () => Promise<unknown>): Promise<Activity> {
  await page.evaluate(() => takeActivity())
  await work()
  return page.evaluate(() => takeActivity())
}

async function typing(page: Page, chat: ChatControl): Promise<Figure[]> {
  async function type(): Promise<void> {
    for (let back = 0; back < 20; back++)
      chat.act('tomasz', ChatActions.TYPING, { session_id: `group-${CHATS - back}` })
    await sleep(1000)
  }
  // Both rounds name the same chats, Group 2000 down to Group 1981. The second finds the notices
  // already shown, so it should change nothing.
  const first = await during(page, type)
  const repeated = await during(page, type)
  // Group 1995 is one of the twenty. If its notice had gone by now, or no change had been seen in
  // the first round, the zeros below would prove nothing.
  assert.match(await row(page, `Group ${CHATS - 5}`).innerText(), /is typing/)
  assert.ok(first.typingChanges > 0)
  return [
    {
      name: 'typing in 20 chats: changes outside their rows and the typing line',
      value: first.otherChanges,
      atMost: 0,
    },
    { name: 'typing in 20 chats: sorts of the list', value: first.sorts + repeated.sorts, atMost: 0 },
    {
      name: 'changes by a repeated notice',
      value: repeated.otherChanges + repeated.typingChanges,
      atMost: 0,
    },
  ]
}

async function switching(page: Page): Promise<Figure[]> {
  async function after(switches: number) {
    await page.evaluate(async (count) => {
      // Goes round ten chats, so 20 switches open each of them twice. The first count therefore
      // already holds what these chats keep, and growth by the later 180 has to come from the
      // switching itself.
      for (let done = 0; done < count; done++) await switchTo(1 + (done % 10))
    }, switches)
    // What the last chat has left is not always collected at the first try. A listener that leaked is in every count,
    // so the lowest one is right.
    const counts = [await leftovers(page)]
    // Three counts in all, half a second apart. The one with the fewest listeners is returned
    // whole, so its heap figure belongs to the same moment.
    for (let again = 0; again < 2; again++) counts.push(await sleep(500).then(() => leftovers(page)))
    return counts.reduce((least, count) => (count.listeners < least.listeners ? count : least))
  }
  const early = await after(20)
  const late = await after(180)
  // If the counter saw no listeners, the gain would be 0 as well and the figure would pass for
  // nothing.
  assert.ok(early.listeners > 20)
  return [
    { name: 'heap after 200 switches, against that after 20', value: late.heap / early.heap, atMost: 1.2 },
    { name: 'listeners gained meanwhile', value: late.listeners - early.listeners, atMost: 0 },
  ]
}

async function flood(page: Page, chat: ChatControl): Promise<Figure[]> {
  // Raised before each message is sent, so it also names the latest one. The factor 97 shares no
  // divisor with 2,000, so no chat comes twice: message 1 goes to Group 98, message 21 to 1 + 2037
  // % 2000 = Group 38.
  let sent = 0
  const start = performance.now()
  // The flood ends by itself, so that a page which falls behind gives a figure and doesn't hang.
  const timer = setInterval(
    () => sent < FLOOD && chat.say('tomasz', `group-${1 + ((++sent * 97) % CHATS)}`, `News ${sent}`),
    50,
  )
  // The steps take at least 7.5 seconds: 3 of scrolling, 2.5 of searching and 2 of switching. The
  // timer is stopped when they end, even by an error, so a page that keeps up gets fewer than the
  // 200 messages.
  const { longTasks, sorts } = await during(page, () =>
    page.evaluate(async () => {
      const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))
      const list = document.querySelector('.chat-conversation-list')
      const field = document.querySelector<HTMLInputElement>('#conversationsSidebar input')
      if (!list || !field) throw new Error('There is no sidebar')
      for (let step = 0; step < 60; step++) await pause(50).then(() => list.scrollBy({ top: 400 }))
      for (const text of ['g', 'group', 'group 1', 'sensor', '']) {
        field.value = text
        // Setting the value from a script fires no event, so the field has to be told.
        field.dispatchEvent(new Event('input'))
        await pause(500)
      }
      for (let step = 0; step < 10; step++) await pause(200).then(() => switchTo(3))
    }),
  ).finally(() => clearInterval(timer))
  // Messages may still be on their way when the steps end. The time until the last one shows in
  // the sidebar tells how far the page had fallen behind.
  await sidebar(page).getByText(`News ${sent}`).waitFor()
  // Also proves that the probe notices sorts at all, without which the zero for typing would be
  // worthless.
  assert.ok(sorts > 0, 'A search sorts the list, which was not seen')
  return [
    {
      name: '20 messages a second: tasks over 50 ms while scrolling, searching and switching',
      value: longTasks.length,
      atMost: 0,
    },
    { name: 'until the last of them is shown', value: performance.now() - start, unit: 'ms' },
    { name: 'the longest task', value: Math.max(0, ...longTasks), unit: 'ms' },
  ]
}

export default async function measure(): Promise<Figure[]> {
  const stage = await Stage.open()
  try {
    const { chat } = stage.sandbox.control
    chat.startWith({ chats: CHATS, messages: 3 })
    // The full stop matters: getByText finds parts of a text, so 'Note 1' would also fit Note 10,
    // while 'Note 1.' fits the oldest alone.
    for (let number = 1; number <= 200; number++) chat.say('nora', OPEN, `Note ${number}.`)
    const { page, errors } = await stage.client('nora', {
      // Has to run before the page's own scripts, or listeners that they add at the start would be
      // missed.
      prepare: (context) => context.addInitScript(installListenerCount),
    })
    await openChatTab(page)
    await openChat(page, `Group ${CHATS}`)
    // Scrolls to the top again and again until the oldest note is there, so that the whole chat is
    // loaded before the measurements.
    while (!(await messages(page).getByText('Note 1.').count()))
      await messages(page).evaluate((list) => list.scrollTo({ top: 0 }))
    await messages(page).evaluate((list) => list.scrollTo({ top: list.scrollHeight }))
    // Moves the pointer into the corner, where it rests on no row whose look could change under
    // it.
    await page.mouse.move(0, 0)
    await page.evaluate(installSteps)
    // Installed after the preparations, so that their changes aren't observed. The pause that
    // follows lets the page finish what they set off.
    await page.evaluate(installProbe)
    await sleep(4000)

    const rest = await during(page, () => sleep(10_000))
    // The awaits in this list run in the order in which they are written, so no two measurements
    // overlap.
    const figures = [
      {
        name: 'at rest for 10 s: changed elements',
        value: rest.otherChanges + rest.typingChanges,
        atMost: 0,
      },
      { name: 'at rest: animations and requested frames', value: rest.animations + rest.frames, atMost: 0 },
      ...(await typing(page, chat)),
      ...(await switching(page)),
      ...(await flood(page, chat)),
    ]
    // Comes after all measurements, so an error that the page reported during any of them fails
    // the whole run.
    assert.deepEqual(errors, [])
    return figures
  } finally {
    await stage.close()
    await closeSharedBrowser()
  }
}
