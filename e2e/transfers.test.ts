// Every way to hand a call on from its screen: who gets it, and who hears whom.
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { violations } from '#e2e/axe.ts'
import { areAtRest, hear, hearNothing, soon } from '#e2e/calls/listening.ts'
import { Phone } from '#e2e/calls/phone.ts'
import {
  button,
  CALL_SCREEN,
  choose,
  command,
  confirm,
  drag,
  drawer,
  openVoiceTab,
  ready,
  stateIs,
} from '#e2e/calls/screen.ts'
import { openChatTab } from '#e2e/chat/steps.ts'
import { test } from '#e2e/journey.ts'

const entry = (page: Page, name: string) => page.locator('.directory-list-item', { hasText: name })
const dropzone = (page: Page, over: string) => page.locator(`${over} .dropzone`)
const speaksWith = ({ page }: Phone, name: string) => page.locator('.call-info h2').getByText(name).waitFor()

async function transfer({ page }: Phone, to: string, how: string): Promise<void> {
  await command(page, 'Transfer').click()
  await entry(page, to).click()
  await button(page, how).click()
}

test('a call is handed on, blind and attended, parked and picked up, and becomes a conference', async ({
  stage,
}) => {
  const { calls } = stage.sandbox.control
  const [nora, tomasz, amara] = await Promise.all([
    Phone.signIn(stage, 'nora'),
    Phone.onVoiceScreen(stage, 'tomasz'),
    Phone.onVoiceScreen(stage, 'amara'),
  ])
  await nora.dial('102')
  await command(tomasz.page, 'Answer').click()
  await hear(nora, tomasz)

  await command(tomasz.page, 'Keypad').click()
  await tomasz.page.locator('#dtmfInput').pressSequentially('4#')
  await soon(() => calls.of(tomasz.email)[0]?.keys).toBe('4#')
  await tomasz.page.keyboard.press('Escape')

  await transfer(tomasz, 'Amara', 'Blind transfer')
  await command(amara.page, 'Answer').click()
  await nora.card('Amara').waitFor()
  await hear(nora, amara)
  await areAtRest(tomasz)

  const complete = button(drawer(amara.page), 'Complete transfer')
  await transfer(amara, 'Tomasz', 'Attended transfer')
  await drawer(amara.page).getByText('Ringing...').waitFor()
  expect(await complete.isDisabled()).toBe(true)
  await command(tomasz.page, 'Reject').click()
  await stateIs(amara.page, 'On call')
  await hear(nora, amara)

  await transfer(amara, 'Tomasz', 'Attended transfer')
  await openChatTab(amara.page)
  expect(await button(amara.card('Tomasz'), 'Complete transfer').isDisabled()).toBe(true)
  await openVoiceTab(amara.page)
  await drawer(amara.page).getByText('Tomasz Wiśniewski').waitFor()
  await command(tomasz.page, 'Answer').click()
  await Promise.all([hear(amara, tomasz), hearNothing(nora)])
  expect(await violations(amara.page, CALL_SCREEN)).toEqual([])
  await complete.click()
  await Promise.all([nora.card('Tomasz').waitFor(), speaksWith(tomasz, 'Nora')])
  await hear(nora, tomasz)
  await areAtRest(amara)

  await command(tomasz.page, 'Park').click()
  await choose(tomasz.page, 'Default')
  await confirm(tomasz.page, 'Park')
  await areAtRest(tomasz)
  await tomasz.page.locator('.parked-calls li', { hasText: 'Parked by Tomasz' }).getByText('702').waitFor()
  await amara.dial('702')
  await hear(nora, amara)

  await command(amara.page, 'Add').click()
  await drag(entry(amara.page, 'Tomasz'), dropzone(amara.page, '.call-pane'))
  await command(tomasz.page, 'Answer').click()
  await nora.card('Instant conference').waitFor()
  // Only the newcomer speaks: both others hear him, and he doesn't hear himself.
  await Promise.all([nora.press('Mute microphone'), command(amara.page, 'Mute').click()])
  await Promise.all([hear(nora, amara), hearNothing(tomasz)])
  for (const { email } of [nora, amara, tomasz]) calls.hangUp(email)
  await areAtRest(nora, tomasz, amara)
}, 120_000)

test('a call goes to a queue, a ring group, a mailbox or whoever is dragged, also from a desk phone', async ({
  stage,
}) => {
  const { calls } = stage.sandbox.control
  // The PBX makes her call with the desk phone.
  const { page, email, errors } = await stage.client('roisin')
  const partyOf = (mailbox: string) => soon(() => calls.of(`${mailbox}@larkfield.test`)[0]?.connectedNum)
  async function handOn(steps: () => Promise<void>, receiver: string, party = '102') {
    const caller = calls.occupy(email, '102')
    await command(page, 'Transfer').click()
    await steps()
    await partyOf(receiver).toBe(party)
    await page.locator('.call-pane').waitFor({ state: 'detached' })
    caller.hangUp()
  }
  await ready(page)

  await handOn(async () => {
    await page.getByRole('radio', { name: 'Queue' }).check()
    await drag(entry(page, 'Orders'), dropzone(page, '.transfer-dialog'))
    await button(page, 'Blind transfer').click()
  }, 'agnieszka')
  await handOn(async () => {
    await page.getByRole('radio', { name: 'Ring group' }).check()
    await drag(entry(page, 'Workshop'), dropzone(page, '.call-pane'))
  }, 'soren')
  await handOn(async () => {
    // The picture moves aside when the directory comes.
    await entry(page, 'Amara').hover()
    await drag(page.locator('.call-info .picture'), entry(page, 'Amara').locator('.half').first())
  }, 'amara')
  await handOn(
    async () => {
      await page.locator('.target-number input:focus').pressSequentially('103\n')
      await button(page, 'To voicemail').click()
    },
    'tomasz',
    '*125103',
  )

  await soon(() => calls.softphones(email)).toHaveLength(1)
  calls.ring(email, { from: '102' })
  await command(page, 'Forward').click()
  await entry(page, 'Amara').click()
  await button(page.locator('.transfer-dialog'), 'Forward call').click()
  await partyOf('amara').toBe('102')
  await page.locator('.call-pane').waitFor({ state: 'detached' })

  calls.ring(email)
  await command(page, 'Answer').click()
  await soon(() => calls.microphoneLevel(email)).toBeGreaterThan(0.01)
  expect(errors).toEqual([])
}, 60_000)
