// A shift in the contact centre, played fast: whether the agent's page holds more at its end than after the first tenth.
import assert from 'node:assert/strict'
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import type { Figure } from '#bench/figure.ts'
import { installSteps } from '#bench/inPage.ts'
import { growth, installListenerCount, leftovers, type Leftovers } from '#bench/leftovers.ts'
import { closeSharedBrowser, Stage } from '#e2e/stage.ts'

/** Each round has one call. */
const ROUNDS = 200
const CONVERSATIONS_IN_ROUND = 10
const ROUNDS_BETWEEN_LOST_LINKS = 10
/** For so long the SIP library keeps a call whose link was lost. */
const SETTLING_MS = 35_000
const NUMBER = '2001'

interface Shift {
  stage: Stage
  email: string
  page: Page
}

/** The agent reads and answers one conversation of those that have come, and closes them all. */
async function serve({ stage, page }: Shift, round: number): Promise<void> {
  const { centre } = stage.sandbox.control
  const agent = centre.agent(NUMBER)
  const tickets = Array.from({ length: CONVERSATIONS_IN_ROUND }, (_, at) => {
    const name = `Customer ${round}.${at}`
    const id = centre.write(`Question ${round}.${at}`, { channel: 'whatsapp', customer: { id: name, name } })
    agent.pick(id)
    return id
  })
  const open = tickets.at(-1) ?? ''
  await page.evaluate(
    async (text) => {
      const row = () =>
        [...document.querySelectorAll('.tickets-list-item')].find((one) => one.textContent.includes(text))
      await until(row)
      row()?.querySelector<HTMLElement>('.lead')?.click()
      await until(() => document.querySelector('.ticket-messages')?.textContent.includes(text))
      const box = () => document.querySelector<HTMLTextAreaElement>('.composer textarea')
      await until(box)
      const field = box()
      if (field) field.value = 'Thank you, I will look'
      field?.dispatchEvent(new Event('input', { bubbles: true }))
      field?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', code: 'Enter', bubbles: true }))
    },
    `Question ${round}.${CONVERSATIONS_IN_ROUND - 1}`,
  )
  while (centre.received(open).length === 0) await wait(5)
  for (const id of tickets) agent.close(id)
  await page.evaluate(() => until(() => !document.querySelector('.tickets-list-item')))
}

async function takeCall({ stage, email, page }: Shift): Promise<void> {
  const caller = stage.sandbox.control.calls.ring(email, { from: 'stranger', through: 'Orders' })
  await page.evaluate(async () => {
    await pressButton('Answer')
    await until(() => {
      const speaker = document.querySelector<HTMLAudioElement>('#remoteAudio')
      return speaker?.srcObject instanceof MediaStream && speaker.srcObject.active && speaker.currentTime > 0
    })
  })
  caller.hangUp()
  while (stage.sandbox.control.calls.of(email).length > 0) await wait(5)
}

async function loseLink({ stage, email, page }: Shift): Promise<void> {
  const away = page.evaluate(async () => {
    await until(() => document.querySelector('.login-progress'))
    // The program is told at once that the network is back, so that it doesn't pause.
    dispatchEvent(new Event('online'))
  })
  stage.sandbox.control.disconnect(email)
  await away
  await page.evaluate(() => until(() => document.querySelector('nav .lucide-message-circle-more')))
}

async function play(shift: Shift, from: number, to: number): Promise<Leftovers> {
  for (let round = from; round < to; round++) {
    await openMessaging(shift.page)
    await serve(shift, round)
    await takeCall(shift)
    if ((round + 1) % ROUNDS_BETWEEN_LOST_LINKS === 0) await loseLink(shift)
  }
  await wait(SETTLING_MS)
  return leftovers(shift.page)
}

const openMessaging = (page: Page): Promise<void> =>
  page.evaluate(async () => {
    document
      .querySelector('nav .lucide-message-circle-more')
      ?.dispatchEvent(new MouseEvent('click', { bubbles: true }))
    await until(() => document.querySelector('.tickets-sidebar'))
  })

export default async function measure(): Promise<Figure[]> {
  const stage = await Stage.open()
  try {
    const { chat, centre } = stage.sandbox.control
    chat.startWith({ chats: 1, messages: 1 })
    centre.startWith('nothing')
    const { page, email, errors } = await stage.agent('agnieszka', 'Agent', {
      prepare: (context) => context.addInitScript(installListenerCount),
    })
    await page.evaluate(installSteps)
    const shift = { stage, email, page }
    const early = await play(shift, 0, ROUNDS / 10)
    const late = await play(shift, ROUNDS / 10, ROUNDS)
    assert.deepEqual(errors, [])
    return growth('shift', early, late)
  } finally {
    await stage.close()
    await closeSharedBrowser()
  }
}
