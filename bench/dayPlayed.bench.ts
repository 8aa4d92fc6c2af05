// A working day played fast in the desktop program: whether its pages hold more at the end than after the first tenth.
import assert from 'node:assert/strict'
import type { Page } from 'playwright-core'
import { awaitStoredHistory, CHATS, inLargeCompany, MESSAGES } from '#bench/day/workplace.ts'
import type { Figure } from '#bench/figure.ts'
import { installSteps } from '#bench/inPage.ts'
import { growth, installListenerCount, leftovers, type Leftovers } from '#bench/leftovers.ts'
import { storedCounts } from '#bench/storedCounts.ts'
import { signIn } from '#e2e/signIn.ts'
import type { Stage } from '#e2e/stage.ts'

/** Each round has one call. */
const ROUNDS = 50
/**
 * Counts the closing message of the round too, so 50 rounds bring 5,000.
 */
const MESSAGES_IN_ROUND = 100
const SWITCHES_IN_ROUND = 10
const LOST_LINKS = 20
/** How many chats get any message on that day. */
const LIVELY_CHATS = 200

interface Day {
  stage: Stage
  email: string
  page: Page
  callStack: Page
  /** How often the softphone has registered. */
  registrations: () => number
}

/** Messages come all over the list, and the last one in the chat that the round ends in. */
async function receive({ stage, page }: Day, round: number): Promise<void> {
  const { chat } = stage.sandbox.control
  for (let at = 1; at < MESSAGES_IN_ROUND; at++) {
    // 97 shares no factor with 200, so the 99 messages of a round go to 99 different chats. In
    // round 0 the first three give 97, 194 and 91, which are groups 971, 1941 and 911. The highest
    // possible is 1991, so group 2000 is left for the closing message.
    const lively = ((round * MESSAGES_IN_ROUND + at) * 97) % LIVELY_CHATS
    chat.say('tomasz', `group-${1 + lively * (CHATS / LIVELY_CHATS)}`, `News ${round}.${at}`)
  }
  const last = `That was round ${round}.`
  chat.say('tomasz', `group-${CHATS}`, last)
  // The round goes on only when the list's first row shows the closing text, so the switching
  // starts from a settled order.
  await page.evaluate(
    (text) => until(() => document.querySelector('.conversation-row')?.textContent.includes(text)),
    last,
  )
}

const switchChats = ({ page }: Day): Promise<void> =>
  page.evaluate(async (switches) => {
    // Counts down from row 9 to row 0, so that the round ends in the chat at the top, which
    // received the closing message.
    for (let row = switches - 1; row >= 0; row--) await switchTo(row)
  }, SWITCHES_IN_ROUND)

async function takeCall({ stage, email, page, callStack }: Day): Promise<void> {
  const caller = stage.sandbox.control.calls.ring(email)
  await callStack.evaluate(async () => {
    // The button is looked up afresh at each use, since the same function also has to notice when
    // it is gone.
    const answer = () => document.querySelector<HTMLElement>('.call-card .answer')
    await until(answer)
    answer()?.click()
    await until(() => !answer())
  })
  await page.evaluate(() =>
    until(() => {
      // A stream alone does not prove a connection. A play position above zero shows that the
      // audio is running.
      const speaker = document.querySelector<HTMLAudioElement>('#remoteAudio')
      return speaker?.srcObject instanceof MediaStream && speaker.srcObject.active && speaker.currentTime > 0
    }),
  )
  caller.hangUp()
  await callStack.evaluate(() => until(() => !document.querySelector('.call-card')))
}

async function loseLink({ stage, email, page, registrations }: Day): Promise<void> {
  // Read before the link is cut, so that a quick new registration cannot slip into the starting
  // value.
  const before = registrations()
  // The program is told at once that the network is back. Otherwise it would take so many short sessions for a server
  // in trouble, and pause for longer each time.
  const away = page.evaluate(async () => {
    // The wait is begun before the disconnection and awaited after it, because the login progress
    // may show only briefly.
    await until(() => document.querySelector('.login-progress'))
    dispatchEvent(new Event('online'))
  })
  stage.sandbox.control.disconnect(email)
  await away
  await page.evaluate(() => until(() => document.querySelector('[data-message-id]')))
  await page.evaluate(() => until(() => document.querySelectorAll('.conversation-row').length > 10))
  for (const end = Date.now() + 30_000; registrations() === before;) {
    assert.ok(Date.now() < end, 'The softphone has not come back')
    await page.waitForTimeout(20)
  }
}

async function play(day: Day, from: number, to: number): Promise<Leftovers> {
  // Spreads 20 losses over 50 rounds. The value is 0 after two rounds, 1 after three and 2 after
  // five, so rounds 2 and 4 lose the link. It grows by 0.4 a round, so one loss a round is enough.
  // The first tenth has 2 losses and the rest 18, the same share.
  const lostAfter = (rounds: number) => Math.floor((rounds * LOST_LINKS) / ROUNDS)
  for (let round = from; round < to; round++) {
    await receive(day, round)
    await switchChats(day)
    await takeCall(day)
    if (lostAfter(round + 1) > lostAfter(round)) await loseLink(day)
  }
  // Gives work that trails the last round time to end before anything is counted.
  await day.page.waitForTimeout(3000)
  const [main, stack] = [await leftovers(day.page), await leftovers(day.callStack)]
  // Listeners come from the main page alone, because installListenerCount is put into that page
  // only. Heap and DOM listeners are summed over both windows.
  return {
    heap: main.heap + stack.heap,
    listeners: main.listeners,
    domListeners: main.domListeners + stack.domListeners,
  }
}

export default function measure(): Promise<Figure[]> {
  return inLargeCompany(async (stage) => {
    const program = await stage.program()
    const { page } = program
    const account = stage.account('nora')
    const errors: Error[] = []
    page.on('pageerror', (error) => errors.push(error))
    await page.locator('#pass-input').waitFor()
    await page.addInitScript(installListenerCount)
    // An init script takes effect at the next load, so the page is reloaded before the sign-in to
    // count from the beginning.
    await page.reload()
    await signIn(page, { accounts: [account] })
    await awaitStoredHistory(program)
    const callStack = await program.window('callStack')
    // Done after the reload, which would have wiped the steps from the page.
    for (const window of [page, callStack]) await window.evaluate(installSteps)
    const registrations = () => program.output().split('[sip] [CONN] CONNECTED').length - 1
    const day = { stage, email: account.email, page, callStack, registrations }

    // Rounds 0 to 4 give the early state, and rounds 5 to 49 go on in the same session.
    const early = await play(day, 0, ROUNDS / 10)
    const late = await play(day, ROUNDS / 10, ROUNDS)
    // Expects 205,000 messages in the store, so a lost message or one stored twice fails the run.
    assert.equal(storedCounts(program, '101.db').messages, MESSAGES + ROUNDS * MESSAGES_IN_ROUND)
    // One registration for the sign-in and one for each lost link make 21. More would mean that
    // the softphone had reconnected unasked.
    assert.equal(registrations(), 1 + LOST_LINKS)
    assert.deepEqual(errors, [])
    return growth('day', early, late)
  })
}
