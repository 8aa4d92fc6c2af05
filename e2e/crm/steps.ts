// The ways to a CRM's panel and to its card in the settings, for journeys, pictures and benchmarks.
import type { Locator, Page } from 'playwright-core'
import { choose, press } from '#e2e/chat/steps.ts'

/** The row of the conversation for which the first CRM suggests three records, whatever its name. */
export const UNLINKED = 'Thanks, received'

export const panel = (page: Page): Locator => page.getByRole('region', { name: 'Tidewater' })
export const card = (page: Page, crm: string): Locator => page.getByRole('group', { name: crm })
export const smsRow = (page: Page, text: string): Locator =>
  page.locator('.conversation-row', { hasText: text })
export const input = (page: Page, name: string): Locator =>
  panel(page).getByRole('textbox', { name, exact: true })

export const openTab = (page: Page, name: string): Promise<void> =>
  page.locator('nav').getByText(name, { exact: true }).first().click()

export async function openSms(page: Page, text: string): Promise<void> {
  if (!(await smsRow(page, text).isVisible())) await openTab(page, 'SMS')
  await smsRow(page, text).locator('.lead').click()
  await smsRow(page, text).and(page.locator('.selected')).waitFor()
}

export async function chooseOption(page: Page, entry: string): Promise<void> {
  await press(panel(page), 'Options')
  await choose(page, entry)
}

export async function linkTo(page: Page, title: string): Promise<void> {
  await panel(page).getByText(title, { exact: true }).click()
  await press(panel(page), 'Link')
}

export async function beginToCreate(page: Page, type: string, crm = panel(page)): Promise<void> {
  await press(crm, 'Link or create a record')
  await press(crm, 'Create new')
  await choose(page, `Create new ${type}`)
}
