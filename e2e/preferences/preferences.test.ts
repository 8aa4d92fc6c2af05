// The settings in the running program: they take effect at once, and are kept.
import { globSync, mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { violations } from '#e2e/axe.ts'
import { Phone } from '#e2e/calls/phone.ts'
import { messages, openChat, openChatTab, press } from '#e2e/chat/steps.ts'
import { reconnectOnOwnPage } from '#e2e/crm/ownPage.ts'
import { test } from '#e2e/journey.ts'
import { HARBOUR } from '#e2e/messages/conversation.ts'
import { levelMoves, openSettings, select, watchAudioUse } from '#e2e/preferences/steps.ts'
import { signIn, signOut } from '#e2e/signIn.ts'
import { ADDONS_PATH } from '#ui/preferences/modules/addons.wire.ts'

const sound = (name: string) => readFileSync(join(import.meta.dirname, '../../ui/assets/sounds', name))

async function upload(page: Page, name: string, mimeType: string, buffer: Buffer): Promise<void> {
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: /^(Upload|Replace)$/ }).click()
  await (await chooser).setFiles({ name, mimeType, buffer })
}

/** The size in bytes of the ringtone that is playing; 0 in silence. */
const ringing = (page: Page) =>
  page.locator('#ringtone').evaluate(async ({ paused, src }: HTMLAudioElement) => {
    return paused ? 0 : (await (await fetch(src)).blob()).size
  })

/** The devices on which calls are heard and on which they ring. */
const speakersOf = (page: Page) =>
  page
    .locator('#remoteAudio, #ringtone')
    .evaluateAll((all: HTMLAudioElement[]) => all.map(({ sinkId }) => sinkId))

const OWN_PAGES = ['Phone', 'Audio', 'Alerts', 'Modules', 'Meeting', 'Chat', 'Other'] as const

/** Gives what every control of the open page shows. */
function readPage(page: Page): Promise<string[]> {
  return page.locator('.settings-page').evaluate((shown) =>
    [...shown.querySelectorAll('[role=checkbox], [role=combobox], input')].map((one, at) => {
      const value = one.ariaChecked ?? (one instanceof HTMLInputElement ? one.value : one.textContent)
      return `${location.pathname} ${at}: ${value}`
    }),
  )
}

/** Goes through the user's own settings pages, and gives what their controls showed at first. */
async function readControls(page: Page, thenOnEach?: () => Promise<void>): Promise<string[]> {
  const shown: string[] = []
  for (const name of OWN_PAGES) {
    await openSettings(page, name)
    // The devices and the chat server's features come after the sign-in.
    if (name === 'Audio') await page.locator('.mic-level-meter').waitFor()
    if (name === 'Chat') await page.locator('.settings-page [role=checkbox]').waitFor()
    shown.push(...(await readPage(page)))
    await thenOnEach?.()
  }
  return shown
}

/** Changes every control of the page by keyboard. */
async function changeControls(page: Page): Promise<void> {
  for (const field of await page.locator('.settings-page input:not([type=range])').all())
    await field.fill('15')
  for (const slider of await page.locator('.settings-page [type=range]').all())
    await slider.press('ArrowLeft')
  for (const list of await page.locator('.settings-page [role=combobox]:enabled').all())
    for (const key of ['Enter', 'ArrowUp', 'Enter']) await list.press(key)
  for (const box of await page.locator('.settings-page [role=checkbox]').all()) await box.press('Space')
}

test('every control keeps its change for its user; theme and language are everybody’s', async ({ stage }) => {
  // Named permissions bring the whole browser: the headless shell gives its devices new ids at every load.
  const { page, errors, ...nora } = await stage.client('nora', {
    permissions: ['microphone', 'notifications'],
  })
  await page.setViewportSize({ width: 854, height: 550 })
  const changed: string[] = []
  const defaults = await readControls(page, async () => {
    await changeControls(page)
    await page.locator('[role=listbox]').waitFor({ state: 'detached' })
    changed.push(...(await readPage(page)))
    expect(await violations(page, '.preferences')).toEqual([])
  })
  // Only this control has no other choice, since there is no headset.
  expect(changed.filter((value) => defaults.includes(value))).toEqual([expect.stringContaining('No headset')])
  const chosenSpeakers = await speakersOf(page)
  expect(chosenSpeakers).not.toContain('')
  await openSettings(page, 'Appearance')
  await select(page, 'Theme', 'Navy blue')

  await signOut(page)
  await signIn(page, { accounts: [stage.account('tomasz')] })
  expect(await readControls(page)).toEqual(defaults)
  await signOut(page)
  await page.locator('#pass-input').waitFor()
  await page.reload()
  await signIn(page, { accounts: [nora] })
  expect(await readControls(page)).toEqual(changed)
  await expect.poll(() => speakersOf(page)).toEqual(chosenSpeakers)

  await openSettings(page, 'Appearance')
  await select(page, 'Language', 'Deutsch')
  await page.locator('html[lang=de-CH]').waitFor()
  await page.reload()
  await page.locator('html[lang=de-CH] .theme-navyBlue').waitFor()
  expect(errors).toEqual([])
})

test('a call follows the ringtone, the call bar and the microphone; a file that won’t do changes nothing', async ({
  stage,
}) => {
  const nora = await Phone.signIn(stage, 'nora')
  const { page } = nora
  const { calls } = stage.sandbox.control
  await page.evaluate(watchAudioUse)
  const [first, second] = [sound('dial.mp3'), sound('dial.ogg')]
  await openSettings(page, 'Phone')
  await select(page, 'Ringtone', 'Custom')
  await upload(page, 'first.mp3', 'audio/mpeg', first)
  await page.getByText('first.mp3').waitFor()
  await upload(page, 'notes.txt', 'text/plain', Buffer.from('No sound'))
  await page.getByText("That isn't a sound file").waitFor()
  await upload(page, 'long.mp3', 'audio/mpeg', Buffer.alloc(3 * 1024 * 1024))
  await page.getByText('at most 2 MB').waitFor()
  await press(page, 'Play')
  await press(page, 'Stop')
  expect(await ringing(page)).toBe(0)

  calls.ring(nora.email)
  await expect.poll(() => ringing(page)).toBe(first.length)
  await upload(page, 'second.ogg', 'audio/ogg', second)
  await expect.poll(() => ringing(page)).toBe(second.length)
  await select(page, 'Ringtone', 'Silent')
  await expect.poll(() => ringing(page)).toBe(0)
  await select(page, 'Ringtone', 'Default')
  await expect.poll(() => ringing(page)).toBe(sound('ring.mp3').length)

  const callBar = page.getByRole('checkbox', { name: 'Show the floating call bar' })
  await callBar.click()
  await nora.card().waitFor({ state: 'detached' })
  await callBar.click()
  await nora.press('Answer')
  await page.getByText("You can't change phones during a call").waitFor()
  await expect.poll(() => nora.hears()).toBe(true)
  const captures = await page.evaluate(() => audioWatch.captures)
  await page.getByRole('slider').fill('0.5')
  await select(page, 'Ringtone', 'Custom')
  expect(await ringing(page)).toBe(0)
  expect(await page.evaluate(() => audioWatch.captures)).toBe(captures)

  await openSettings(page, 'Audio')
  await levelMoves(page)
  const [speakers, bell] = ['Speakers', 'Ringing device'].map((name) => page.getByRole('group', { name }))
  await press(speakers!, 'Test')
  await speakers!.getByText('Stop').waitFor()
  await press(bell!, 'Test')
  await bell!.getByText('Stop').waitFor()
  expect(await page.evaluate(() => audioWatch.soundsPlaying())).toBe(1)

  await nora.press('Mute microphone')
  await select(page, 'Microphone', /2$/)
  const sent = () =>
    page.evaluate(() =>
      [...probe.connections].flatMap((one) =>
        one.getSenders().map(({ track }) => [track?.label, track?.enabled]),
      ),
    )
  await expect.poll(sent).toEqual([[expect.stringMatching(/2$/), false]])
  expect(await calls.microphoneLevel(nora.email)).toBeLessThan(0.01)
  await nora.press('Hang up')
  await openSettings(page, 'Alerts')
  await expect
    .poll(() => page.evaluate(() => audioWatch.left().microphones + audioWatch.soundsPlaying()))
    .toBe(0)
  expect(nora.errors).toEqual([])
})

test('a floor stays with the address that it was typed for, and goes out with an emergency call', async ({
  stage,
}) => {
  const { control } = stage.sandbox
  const nora = await Phone.signIn(stage, 'nora')
  const { page } = nora
  control.configure({ fields: { country_code: 'US' } })
  await press(page, 'Set now')
  const floor = page.getByRole('textbox', { name: 'Floor' })
  await select(page, 'Address', 'Head office')
  await floor.fill('7')
  await select(page, 'Address', 'Workshop')
  expect(await floor.inputValue()).toBe('')
  await floor.fill('2')
  await select(page, 'Address', 'Head office')
  expect(await floor.inputValue()).toBe('7')
  expect(await violations(page, '.preferences')).toEqual([])
  await nora.dial('911')
  await expect
    .poll(() => control.calls.lastDialled(nora.email)?.location)
    .toMatchObject({
      addressId: '1',
      floor: '7',
    })
})

test('on the desktop: the text size, the download folder, a CRM’s own page and the add-ons', async ({
  stage,
}) => {
  const { page, home, errors } = await stage.desktop('nora')
  const sizeOf = (text: string) =>
    page
      .getByText(text)
      .first()
      .evaluate((one) => getComputedStyle(one).fontSize)
  const chatScale = () =>
    page.evaluate(() => document.documentElement.style.getPropertyValue('--chat-font-scale'))
  await openSettings(page, 'Chat')
  const slider = page.getByRole('slider')
  await slider.hover()
  await page.mouse.down()
  await page.mouse.move(2000, 300)
  await expect.poll(() => sizeOf('This is how messages')).toBe('28px')
  expect(await chatScale()).toBe('1')
  await page.mouse.up()
  await expect.poll(chatScale).toBe('2')

  const folder = join(home, 'From chats')
  mkdirSync(folder)
  const field = page.getByRole('textbox', { name: 'Download folder' })
  page.once('dialog', (dialog) => void dialog.accept(folder))
  await press(page, 'Browse')
  await expect.poll(() => field.inputValue()).toBe(folder)
  const cancelled = page.waitForEvent('dialog').then((dialog) => dialog.dismiss())
  await press(page, 'Browse')
  await cancelled

  await openChatTab(page)
  await openChat(page, HARBOUR)
  expect(await sizeOf('sign this')).toBe('28px')
  await messages(page)
    .getByRole('button', { name: /: Acceptance report/ })
    .click()
  await expect.poll(() => globSync('*.pdf', { cwd: folder }).length).toBe(1)
  await page.getByRole('dialog').waitFor()
  await page.keyboard.press('Escape')

  await openSettings(page, 'CRM')
  await reconnectOnOwnPage(page)

  await openSettings(page, 'Modules', 1)
  stage.sandbox.control.addFault({ kind: 'answer', path: ADDONS_PATH, status: 503, times: 1 })
  await press(page, 'Get browser add-ons')
  await page.getByText("The add-ons aren't available").waitFor()
  await page.keyboard.press('Enter')
  await page.locator('[value=chrome]:checked:focus').waitFor()
  expect(await page.getByRole('radiogroup').locator('label').allInnerTexts()).toEqual(
    ['Chrome', 'Firefox', 'Edge'].map((name) => expect.stringContaining(name) as string),
  )
  await page.keyboard.press('Escape')
  await page.locator('.offer button:focus').waitFor()
  expect(await page.locator('.offer [role=alert], .auto-save').count()).toBe(0)
  expect(errors).toEqual([])
})
