// The ways through the SMS screens that journeys, pictures and benchmarks share.
import { parsePhoneNumber } from 'libphonenumber-js/min'
import type { Locator, Page } from 'playwright-core'

export const pane = (page: Page): Locator => page.locator('.sms-pane')
export const messages = (page: Page): Locator => page.locator('#sms-message-list-wrapper')
export const composer = (page: Page): Locator => page.locator('.sms-conversation textarea')
export const heading = (page: Page): Locator => page.locator('.sms-conversation h2')
export const bubble = (page: Page, text: string): Locator =>
  messages(page).locator('.bubble', { hasText: text })

/** The name that a conversation shows. With a stranger that is the number, as people read it. */
export const shownName = (name: string): string =>
  name.startsWith('+') ? parsePhoneNumber(name).formatInternational() : name

export const row = (page: Page, name: string): Locator =>
  pane(page).locator('.list-row', {
    has: page.getByRole('button', { name: shownName(name), exact: true }),
  })

export async function openSmsTab(page: Page): Promise<void> {
  await page.locator('nav .lucide-smartphone').click()
  await pane(page).waitFor()
}

export async function openConversation(page: Page, name: string): Promise<void> {
  await row(page, name).first().locator('.lead').click()
  await heading(page).getByText(shownName(name)).waitFor()
  await messages(page).locator('article').first().waitFor()
}

export async function writeTo(page: Page, number: string): Promise<void> {
  await pane(page).getByRole('searchbox').fill(number)
  await page.keyboard.press('Enter')
}

export async function send(page: Page, text: string): Promise<void> {
  await composer(page).fill(text)
  await page.getByRole('button', { name: /^Send [SM]MS$/ }).click()
}
