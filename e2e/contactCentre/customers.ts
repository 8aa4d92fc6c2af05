// The steps that lead to who a customer is and what they have written before, which journeys and pictures share.
import type { Locator, Page } from 'playwright-core'
import { press } from '#e2e/chat/steps.ts'
import type { OmniChannel } from '#ui/session/omniChannel.wire.ts'

export const details = (page: Page): Locator => page.locator('.details-sidebar')
export const entries = (page: Page): Locator => page.locator('.history-row')
export const former = (page: Page): Locator => page.locator('.conversation-history-view')

export async function openChatOf(page: Page, customer: string): Promise<void> {
  await page.locator('nav .lucide-message-circle-more').click()
  await page.locator('.left-sidebar .list-row', { hasText: customer }).first().click()
  await details(page).getByText(customer, { exact: true }).waitFor()
}

export async function callCustomer(page: Page, number: string): Promise<void> {
  await page.locator('.phone input').fill(number)
  await page.keyboard.press('Enter')
  await entries(page).first().waitFor()
}

export async function openFormer(page: Page, channel: OmniChannel): Promise<void> {
  await page.locator(`.history-row:has(.${channel})`).first().click()
  await former(page).waitFor()
}

/** Gives the id of the first chat in the list. */
export async function idOfChat(page: Page): Promise<string> {
  const text = await page.locator('.history-row:has(.livechat)').first().innerText()
  return /ID: (\S+)/.exec(text)?.[1] ?? ''
}

export async function searchHistory(page: Page, text: string): Promise<void> {
  await press(page, 'Search conversations')
  await page.keyboard.type(text)
}
