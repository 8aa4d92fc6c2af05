// Three people write to each other in three browsers and a desktop program with a long history, while pages are loaded anew
// and links are cut or go silent. Whatever showed in a chat has to arrive once, and in its order.
// A shorter one: CHAT_TEXTS=100 CHAT_MESSAGES=2000 npm run bench -- chatTrial
import assert from 'node:assert/strict'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { awaitHistory, inLargeCompany, MESSAGES } from '#bench/day/workplace.ts'
import type { Figure } from '#bench/figure.ts'
import { openChat, openChatTab } from '#e2e/chat/steps.ts'
import type { Stage } from '#e2e/stage.ts'

const TEXTS = Number(process.env.CHAT_TEXTS ?? 1000)
const TEXTS_BETWEEN_HALTS = Math.min(100, TEXTS)
const HISTORY = Number(process.env.CHAT_MESSAGES ?? MESSAGES)
const GROUPS = ['Alpha', 'Beta']
/** A silent link is noticed after two probes, and the program then waits longer after each failure. */
const PATIENCE_MS = 180_000
const THINKING_MS = 500
/** The highest number of unread messages that the list shows; above it, it says "99+". */
const MOST_COUNTED = 99

interface Desk {
  mailbox: string
  name: string
  email: string
  page: Page
  /** What was written here, in that order. */
  written: { group: string; text: string }[]
  errors: Error[]
}

const pick = <Item>(items: readonly Item[]) => items[Math.floor(Math.random() * items.length)] as Item

/** Types and sends in one task, so that nothing can come in between. Says whether there was a composer. */
const enter = (page: Page, text: string): Promise<boolean> =>
  page.evaluate((typed) => {
    const field = document.querySelector<HTMLTextAreaElement>('#chat-message-box-container-id textarea')
    if (!field || field.disabled) return false
    field.value = typed
    field.dispatchEvent(new InputEvent('input', { bubbles: true, inputType: 'insertText', data: typed }))
    field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }))
    return true
  }, text)

const openGroup = (page: Page): Promise<string> =>
  page.evaluate(() => document.querySelector('.conversation-row.selected .row-name')?.textContent ?? '')

/** Loads the page anew, or cuts or silences the network of everybody who is signed in as that person. */
async function disturb({ sandbox }: Stage, { email, page }: Desk): Promise<void> {
  const kind = pick(['reload', 'reload', 'cut', 'cut', 'silence'])
  // Somebody else may have cut the same person's link a moment ago.
  try {
    if (kind === 'cut') sandbox.control.disconnect(email)
    if (kind === 'silence') sandbox.control.silence(email)
  } catch {
    return
  }
  if (kind === 'reload') await page.reload()
  // The event makes the program ask for a sign of life at once, and not only after 20 seconds.
  if (kind === 'silence') await page.evaluate(() => void dispatchEvent(new Event('online')))
}

async function work(stage: Stage, desk: Desk, texts: number): Promise<void> {
  for (let written = 0; written < texts;) {
    await sleep(Math.random() * THINKING_MS)
    const group = await openGroup(desk.page)
    if (Math.random() < 0.1) {
      // The list of chats may go while the link does.
      await openChat(desk.page, pick(GROUPS)).catch(() => undefined)
      continue
    }
    const text = `${desk.name} ${desk.written.length}`
    if (!GROUPS.includes(group) || !(await enter(desk.page, text))) continue
    desk.written.push({ group, text })
    written++
    if (Math.random() < 0.05) await disturb(stage, desk)
  }
}

/** What the group's open chat shows of its messages, and what is unread in each group. */
const see = (page: Page): Promise<{ shown: string[]; unread: Record<string, number> }> =>
  page.evaluate((groups) => {
    const rows = [...document.querySelectorAll('.conversation-row')]
    const unreadIn = (group: string) => {
      const named = rows.find((one) => one.querySelector('.row-name')?.textContent === group)
      return parseInt(named?.querySelector('.badge')?.textContent ?? '0')
    }
    const shown = document.querySelectorAll<HTMLElement>('#chat-messages-list [data-message-id]')
    return {
      shown: [...shown].map(({ dataset }) => dataset.messageId ?? ''),
      unread: Object.fromEntries(groups.map((group) => [group, unreadIn(group)])),
    }
  }, GROUPS)

interface Faults {
  lost: string[]
  doubled: string[]
  disordered: string[]
  miscounted: string[]
}

async function findFaults({ sandbox }: Stage, desks: readonly Desk[]): Promise<Faults> {
  const faults: Faults = { lost: [], doubled: [], disordered: [], miscounted: [] }
  for (const desk of desks) {
    const { shown, unread } = await see(desk.page)
    const sessions = sandbox.control.chat.sessionsOf(desk.mailbox)
    for (const group of GROUPS) {
      const session = sessions.find((one) => one.group?.name === group) ?? assert.fail()
      if (Math.min(session.unread, MOST_COUNTED) !== unread[group])
        faults.miscounted.push(`${desk.name}: ${unread[group]} in ${group} for ${session.unread}`)
      const ids = session.messages.map(({ id }) => id)
      const start = ids.indexOf(shown[0] ?? '')
      if (start >= 0 && shown.join() !== ids.slice(start, start + shown.length).join())
        faults.disordered.push(`${desk.name}: the view of ${group}`)

      const own = desk.written.filter((entry) => entry.group === group).map(({ text }) => text)
      const arrived = session.messages
        .map(({ body }) => String(body.content))
        .filter((text) => text.startsWith(`${desk.name} `))
      const once = [...new Set(arrived)]
      faults.lost.push(...own.filter((text) => !once.includes(text)))
      faults.doubled.push(...arrived.filter((text, at) => arrived.indexOf(text) < at))
      faults.disordered.push(
        ...once.filter((text, at) => at > 0 && own.indexOf(text) < own.indexOf(once[at - 1] ?? '')),
      )
    }
  }
  return faults
}

const countOf = (faults: Faults) => Object.values(faults).flat().length

/** Nobody writes. Everybody comes back, and what is under way gets its time. Gives the faults that remain. */
async function halt(stage: Stage, desks: readonly Desk[]): Promise<Faults> {
  for (const { page } of desks) await openChatTab(page)
  const end = Date.now() + PATIENCE_MS
  let faults = await findFaults(stage, desks)
  while (countOf(faults) > 0 && Date.now() < end) {
    await sleep(2000)
    faults = await findFaults(stage, desks)
  }
  return faults
}

const PEOPLE = { Amara: 'amara', Tomasz: 'tomasz', Laptop: 'nora', Desktop: 'nora' }

async function sitDown(stage: Stage, name: string, mailbox: string): Promise<Desk> {
  const client = await (name === 'Desktop' ? stage.desktop(mailbox) : stage.client(mailbox))
  const { page, email, errors } = client
  // Amara has no history to wait for: she has been in no other group.
  if (mailbox !== 'amara') await awaitHistory(page)
  await openChatTab(page)
  await openChat(page, pick(GROUPS))
  return { name, mailbox, email, page, errors, written: [] }
}

export default function measure(): Promise<Figure[]> {
  return inLargeCompany(async (stage) => {
    for (const group of GROUPS) stage.sandbox.control.chat.group('nora', group, 'tomasz', 'amara')
    const desks: Desk[] = []
    for (const [name, mailbox] of Object.entries(PEOPLE)) desks.push(await sitDown(stage, name, mailbox))
    const all: Faults = { lost: [], doubled: [], disordered: [], miscounted: [] }
    const written = () => desks.reduce((sum, desk) => sum + desk.written.length, 0)
    while (written() < TEXTS) {
      await Promise.all(desks.map((desk) => work(stage, desk, TEXTS_BETWEEN_HALTS / desks.length)))
      const faults = await halt(stage, desks)
      console.log(`  ${written()} texts:`, countOf(faults) === 0 ? 'all agree' : faults)
      for (const kind of Object.keys(all) as (keyof Faults)[]) all[kind].push(...faults[kind])
    }
    assert.deepEqual(
      desks.flatMap(({ errors }) => errors),
      [],
    )
    return (Object.keys(all) as (keyof Faults)[]).map((kind) => ({
      name: `${written()} texts: ${kind}`,
      value: new Set(all[kind]).size,
      unit: 'times',
      atMost: 0,
    }))
  }, HISTORY)
}
