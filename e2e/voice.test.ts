// The voice screen: the call history, the panel of live calls, parked calls and conferences.
import type { Page } from 'playwright-core'
import { expect, vi } from 'vitest'
import { violations } from '#e2e/axe.ts'
import { test } from '#e2e/journey.ts'
import { answerDialog, button, command, sectionTab } from '#e2e/voice/steps.ts'

vi.setConfig({ testTimeout: 90_000 })

const soon = <Value>(look: () => Value) => expect.poll(look, { timeout: 15_000 })
const activeCall = (page: Page, text = '') => page.locator('.active-call', { hasText: text })
const shownSection = (page: Page) => page.locator('.section-tab.active .cut').allInnerTexts()

for (const isSynchronised of [true, false])
  test(`a missed call is counted, seen and returned (history on the PBX: ${isSynchronised})`, async ({
    stage,
  }) => {
    const { control } = stage.sandbox
    control.configure({ features: { CVP_CALL_HISTORY_SYNC: isSynchronised } })
    const { page, email, errors } = await stage.client('nora')
    const rows = page.locator('.call-history-row')
    const missed = () => sectionTab(page, 'Call history').locator('.badge').allInnerTexts()
    await (isSynchronised ? rows.first() : page.getByText('No calls', { exact: true })).waitFor()

    const caller = control.calls.ring(email, { from: '103' })
    await activeCall(page, '103').waitFor()
    caller.hangUp()
    await soon(missed).toEqual([isSynchronised ? '2' : '1'])
    await page.getByRole('link', { name: 'Missed' }).click()
    await soon(missed).toEqual([])

    await rows.first().locator('.row-name').click()
    await page.locator('.contact-card').getByText('103', { exact: true }).waitFor()
    expect(await violations(page)).toEqual([])
    await command(rows.first(), 'Call')
    await soon(() => control.calls.of(email)[0]?.connectedNum).toBe('103')
    await command(activeCall(page, '103'), 'Hang up')
    await page.getByRole('link', { name: 'Dialed' }).click()
    await rows.first().getByRole('img', { name: 'Dialed' }).waitFor()
    expect([await button(page, 'Delete history').count(), errors]).toEqual([isSynchronised ? 1 : 0, []])
  })

test('the history grows by pages, shows a contact and its menu, and is deleted', async ({ stage }) => {
  const { page } = await stage.client('nora')
  const list = page.locator('.call-list')
  const helga = page.locator('.call-history-row', { hasText: 'Helga Brandt' }).first()
  await helga.locator('.row-name').click()
  await page.locator('.contact-card a[href^="mailto:helga"]').waitFor()
  await helga.click({ button: 'right' })
  await page.getByRole('menu').waitFor()
  await page.keyboard.press('Escape')

  for (const length of [30, 60, 75]) {
    await soon(() => list.evaluate(({ scrollHeight }) => scrollHeight / 60)).toBe(length)
    await list.evaluate((element) => element.scrollTo(0, element.scrollHeight))
  }
  await button(page, 'Delete history').click()
  await answerDialog(page, 'Delete')
  await page.getByText('No calls', { exact: true }).waitFor()
  expect(await page.locator('.contact-card').count()).toBe(0)
})

test('two calls are switched, held and ended from the panel, with a visit to a section', async ({
  stage,
}) => {
  const { calls } = stage.sandbox.control
  const { page, email, errors } = await stage.client('nora')
  const holding = () => Object.fromEntries(calls.of(email).map((call) => [call.connectedNum, call.isHolding]))
  const selected = () => page.locator('.active-call.selected .number').allInnerTexts()
  await sectionTab(page, 'Voicemails').click()
  await page.getByRole('link', { name: /^Old/ }).click()
  await soon(() => calls.softphones(email)).toHaveLength(1)
  for (const from of ['102', '103'] as const) {
    calls.ring(email, { from })
    await command(activeCall(page, from), 'Answer')
    await activeCall(page, from).locator('.timer').waitFor({ state: 'attached' })
  }
  await soon(holding).toEqual({ 102: true, 103: false })
  expect([await selected(), await shownSection(page)]).toEqual([['103'], []])
  expect(await violations(page, '.phone')).toEqual([])

  await command(activeCall(page, '102'), 'Resume')
  await soon(holding).toEqual({ 102: false, 103: true })
  await sectionTab(page, 'Voicemails').click()
  await page.locator('.base-tab-button.active', { hasText: 'Old' }).waitFor()
  await activeCall(page, '102').locator('.row-name').click()
  expect([await selected(), await shownSection(page)]).toEqual([['102'], []])

  await page.getByRole('navigation').getByText('Team chat').click()
  await page.locator('.voice-sections').waitFor({ state: 'detached' })
  await page.getByRole('navigation').getByText('Voice', { exact: true }).click()
  await soon(selected).toEqual(['102'])

  await command(activeCall(page, '102'), 'Hold')
  await soon(holding).toEqual({ 102: true, 103: true })
  for (const number of ['102', '103']) await command(activeCall(page, number), 'Hang up')
  await page.getByText('No active calls').waitFor()
  expect([await shownSection(page), errors]).toEqual([['Voicemails'], []])
})

test("a colleague takes a parked call through the warning, and one's own warning closes", async ({
  stage,
}) => {
  const { calls } = stage.sandbox.control
  const [nora, tomasz] = await stage.clients('nora', 'tomasz')
  await soon(() => calls.softphones(nora.email)).toHaveLength(1)
  calls.ring(nora.email, { from: { number: '0049301234567', name: 'Jutta Vogel' } })
  await command(activeCall(nora.page), 'Answer')
  await button(nora.page, 'Park').click()
  await nora.page.getByRole('menuitem').first().click()
  await answerDialog(nora.page, 'Park')
  await soon(() => shownSection(nora.page)).toEqual(['Parked calls'])

  await sectionTab(tomasz.page, 'Parked calls').click()
  for (const { page } of [nora, tomasz]) {
    await command(page.locator('.parked-calls li', { hasText: 'Jutta Vogel' }), 'Take call')
    await page.getByRole('dialog').getByText('Parked by Nora Lindqvist').waitFor()
  }
  await answerDialog(tomasz.page, 'Take call')
  await activeCall(tomasz.page, 'Jutta Vogel').waitFor()
  await nora.page.getByRole('dialog').waitFor({ state: 'detached' })
  expect(await violations(nora.page)).toEqual([])
})

test('an instant conference is seen by others, unless the PBX hides it', async ({ stage }) => {
  const { control } = stage.sandbox
  const [nora, tomasz] = await stage.clients('nora', 'tomasz')
  for (const { page } of [nora, tomasz]) await sectionTab(page, 'Conferences').click()
  await button(nora.page, 'New instant conference').click()
  for (const name of ['Amara Okonkwo', 'Priya Raghunathan'])
    await nora.page.getByRole('checkbox', { name }).click()
  expect(await violations(nora.page)).toEqual([])
  await button(nora.page, 'Start conference').click()
  await nora.page.waitForURL(({ pathname }) => !pathname.startsWith('/voice'))

  const instant = (page: Page) => page.locator('.conference', { has: button(page, 'Instant conference') })
  await soon(() => instant(tomasz.page).innerText()).toMatch(/\(3\).*Amara Okonkwo/s)
  control.configure({ options: { hide_conferences: '1' } })
  await instant(tomasz.page).waitFor({ state: 'detached' })
  await nora.page.goBack()
  await activeCall(nora.page, 'Instant conference').waitFor()
  await sectionTab(nora.page, 'Conferences').click()
  await instant(nora.page).waitFor()
})
