// The voice screen: the call history, the panel of live calls, parked calls and conferences.
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { violations } from '#e2e/axe.ts'
import { button, confirm } from '#e2e/calls/screen.ts'
import { test } from '#e2e/journey.ts'
import type { Client, Stage } from '#e2e/stage.ts'
import { command, sectionTab } from '#e2e/voice/steps.ts'

const activeCall = (page: Page, text = '') => page.locator('.active-call', { hasText: text })
const shownSection = (page: Page) => page.locator('.section-tab.active .cut').allInnerTexts()

/** @param count what the badge shows after the first missed call */
async function missAndReturn({ sandbox: { control } }: Stage, { page, email }: Client, count: string) {
  const rows = page.locator('.call-history-row')
  const missed = () => sectionTab(page, 'Call history').locator('.badge').allInnerTexts()
  await expect.poll(() => control.calls.softphones(email)).toHaveLength(1)
  const miss = async () => {
    const caller = control.calls.ring(email, { from: '103' })
    await activeCall(page, '103').waitFor()
    caller.hangUp()
    await activeCall(page, '103').waitFor({ state: 'detached' })
  }
  await miss()
  await expect.poll(missed).toEqual([count])
  await page.getByRole('link', { name: 'Missed' }).click()
  await expect.poll(missed).toEqual([])

  await page.locator('.base-tab-button.active', { hasText: 'Missed' }).waitFor()
  await miss()
  await expect.poll(missed).toEqual([])
  await rows.first().locator('.row-name').click()
  await page.locator('.contact-card').getByText('103', { exact: true }).waitFor()
  expect(await violations(page)).toEqual([])
  await command(rows.first(), 'Call')
  await expect.poll(() => control.calls.of(email)[0]?.connectedNum).toBe('103')
  await command(activeCall(page, '103'), 'Hang up')
  await page.getByText('No active calls').waitFor()
  await page.getByRole('link', { name: 'Dialed' }).click()
  await rows.first().getByRole('img', { name: 'Dialed' }).waitFor()
}

test("the PBX's history grows by pages and shows a contact; a missed call is counted, seen and returned; all is deleted", async ({
  stage,
}) => {
  const nora = await stage.client('nora')
  const { page, errors } = nora
  const list = page.locator('.call-list')
  const helga = page.locator('.call-history-row', { hasText: 'Helga Brandt' }).first()
  await helga.locator('.row-name').click()
  await page.locator('.contact-card a[href^="mailto:helga"]').waitFor()
  await helga.click({ button: 'right' })
  await page.getByRole('menu').waitFor()
  await page.keyboard.press('Escape')

  for (const length of [30, 60, 75]) {
    await expect.poll(() => list.evaluate(({ scrollHeight }) => scrollHeight / 60)).toBe(length)
    await list.evaluate((element) => element.scrollTo(0, element.scrollHeight))
  }

  const firstInView = () =>
    list.evaluate((element) => {
      const { left, top } = element.getBoundingClientRect()
      return document.elementFromPoint(left + 4, top + 4)?.closest('.list-row')?.textContent
    })
  const before = await firstInView()
  const caller = stage.sandbox.control.calls.ring(nora.email)
  await list.waitFor({ state: 'detached' })
  caller.hangUp()
  await expect.poll(firstInView).toBe(before)

  await missAndReturn(stage, nora, '3')
  await page.locator('.call-history-row .row-name').first().click()
  await page.locator('.contact-card').waitFor()
  await button(page, 'Delete history').click()
  await confirm(page, 'Delete')
  await page.getByRole('link', { name: 'All', exact: true }).click()
  await page.getByText('No calls', { exact: true }).waitFor()
  expect([await page.locator('.contact-card').count(), errors]).toEqual([0, []])
})

test('without that history a missed call is counted and returned too; two calls are switched, held and ended from the panel', async ({
  stage,
}) => {
  const { calls } = stage.sandbox.control
  stage.sandbox.control.configure({ features: { CVP_CALL_HISTORY_SYNC: false } })
  const nora = await stage.client('nora')
  const { page, email, errors } = nora
  await page.getByText('No calls', { exact: true }).waitFor()
  await missAndReturn(stage, nora, '1')
  expect(await button(page, 'Delete history').count()).toBe(0)

  const holding = () => Object.fromEntries(calls.of(email).map((call) => [call.connectedNum, call.isHolding]))
  const selected = () => page.locator('.active-call.selected .number').allInnerTexts()
  const shown = () => Promise.all([selected(), shownSection(page)])
  await sectionTab(page, 'Voicemails').click()
  await page.getByRole('link', { name: /^Old/ }).click()
  await page.locator('.base-tab-button.active', { hasText: 'Old' }).waitFor()
  for (const from of ['102', '103'] as const) {
    calls.ring(email, { from })
    await button(activeCall(page, from), 'Answer').press('Enter')
    await activeCall(page, from).locator('.timer').waitFor({ state: 'attached' })
  }
  await expect.poll(holding).toEqual({ 102: true, 103: false })
  await expect.poll(shown).toEqual([['103'], []])
  expect(await violations(page, '.phone')).toEqual([])

  await command(activeCall(page, '102'), 'Resume')
  await expect.poll(holding).toEqual({ 102: false, 103: true })
  await sectionTab(page, 'Voicemails').click()
  await page.locator('.base-tab-button.active', { hasText: 'Old' }).waitFor()
  await activeCall(page, '102').locator('.row-name').click()
  await expect.poll(shown).toEqual([['102'], []])

  await page.getByRole('navigation').getByText('Team chat').click()
  await page.locator('.section-strip').waitFor({ state: 'detached' })
  await page.getByRole('navigation').getByText('Voice', { exact: true }).click()
  await expect.poll(selected).toEqual(['102'])

  await command(activeCall(page, '102'), 'Hold')
  await expect.poll(holding).toEqual({ 102: true, 103: true })
  for (const number of ['102', '103']) await command(activeCall(page, number), 'Hang up')
  await page.getByText('No active calls').waitFor()
  await expect.poll(() => shownSection(page)).toEqual(['Voicemails'])
  expect(errors).toEqual([])
})

test("a colleague takes a parked call through the warning, and one's own closes; an instant conference is seen by others, unless the PBX hides it", async ({
  stage,
}) => {
  const { control } = stage.sandbox
  const { calls } = control
  const [nora, tomasz] = await stage.clients('nora', 'tomasz')
  for (const { email } of [nora, tomasz]) await expect.poll(() => calls.softphones(email)).toHaveLength(1)
  calls.ring(nora.email, { from: { number: '0049301234567', name: 'Jutta Vogel' } })
  await command(activeCall(nora.page), 'Answer')
  await button(nora.page, 'Park').click()
  await nora.page.getByRole('menuitem').first().click()
  await confirm(nora.page, 'Park')
  await expect.poll(() => shownSection(nora.page)).toEqual(['Parked calls'])

  await sectionTab(tomasz.page, 'Parked calls').click()
  for (const { page } of [nora, tomasz]) {
    await command(page.locator('.parked-calls li', { hasText: 'Jutta Vogel' }), 'Take call')
    await page.getByRole('dialog').getByText('Parked by Nora Lindqvist').waitFor()
  }
  await confirm(tomasz.page, 'Take call')
  await activeCall(tomasz.page, 'Jutta Vogel').waitFor()
  await nora.page.getByRole('dialog').waitFor({ state: 'detached' })
  expect(await violations(nora.page)).toEqual([])
  await command(activeCall(tomasz.page), 'Hang up')
  await activeCall(tomasz.page).waitFor({ state: 'detached' })

  for (const { page } of [nora, tomasz]) await sectionTab(page, 'Conferences').click()
  await button(nora.page, 'New instant conference').click()
  for (const name of ['Amara Okonkwo', 'Priya Raghunathan'])
    await nora.page.getByRole('checkbox', { name }).click()
  expect(await violations(nora.page)).toEqual([])
  await button(nora.page, 'Start conference').click()
  await nora.page.waitForURL(({ pathname }) => !pathname.startsWith('/voice'))

  const instant = (page: Page) => page.locator('.conference', { has: button(page, 'Instant conference') })
  await expect.poll(() => instant(tomasz.page).innerText()).toMatch(/\(3\).*Amara Okonkwo/s)
  control.configure({ options: { hide_conferences: '1' } })
  await instant(tomasz.page).waitFor({ state: 'detached' })
  await nora.page.goBack()
  await activeCall(nora.page, 'Instant conference').waitFor()
  await sectionTab(nora.page, 'Conferences').click()
  await instant(nora.page).waitFor()
})
