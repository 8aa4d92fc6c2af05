// The ways through the pages of conversations with customers that journeys, pictures and benchmarks share.
import type { Locator, Page } from 'playwright-core'

export const tickets = (page: Page): Locator => page.locator('.tickets-list-item')
export const ticketRow = (page: Page, text: string): Locator => tickets(page).filter({ hasText: text })
export const topBar = (page: Page): Locator => page.locator('.ticket-top')
export const messages = (page: Page): Locator => page.locator('.ticket-messages')
export const bubble = (page: Page, text: string): Locator =>
  messages(page).locator('.bubble', { hasText: text })
export const composer = (page: Page): Locator => page.locator('.composer textarea')

export async function openMessagingTab(page: Page): Promise<void> {
  await page.locator('nav .lucide-message-circle-more').click()
  await page.locator('.tickets-sidebar').waitFor()
}

export async function openTicket(page: Page, id: string, text: string): Promise<void> {
  await ticketRow(page, text).locator('.lead').click()
  await topBar(page).getByText(id).waitFor()
}
