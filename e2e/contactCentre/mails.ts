// The ways through the screen of e-mails that journeys and pictures share.
import type { FrameLocator, Locator, Page } from 'playwright-core'

export const form = (page: Page): Locator => page.locator('.send-email')
export const text = (page: Page): Locator => form(page).getByRole('textbox', { name: 'Write your e-mail' })
export const press = (page: Page, name: string): Promise<void> =>
  form(page).getByRole('button', { name, exact: true }).click()

/** The last mail by that sender. */
export const mail = (page: Page, sender: string): FrameLocator =>
  page.getByRole('article', { name: sender }).last().frameLocator('iframe')

export async function openMails(page: Page, subject: string): Promise<void> {
  await page.getByRole('button', { name: 'E-mail' }).click()
  await page.locator('.tickets-list-item', { hasText: subject }).click()
}

export const attach = (page: Page, name: string, content: string): Promise<void> =>
  form(page)
    .locator('input[type="file"]')
    .setInputFiles({ name, mimeType: 'text/csv', buffer: Buffer.from(content) })
