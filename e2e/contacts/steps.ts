// What journeys, screens and benchmarks about colleagues do again and again.
import type { Locator, Page } from 'playwright-core'
import { openChatTab } from '#e2e/chat/steps.ts'
import type { Stage } from '#e2e/stage.ts'

/**
 * Leaves the account with few messages: each sign-in would fetch and store the demo's whole history, which these journeys
 * never look at.
 */
export function withFewMessages({ sandbox: { control } }: Stage): void {
  control.chat.startWith({ chats: 1, messages: 1 })
  control.sms.startWith('nothing')
}

export const searchField = (page: Page): Locator => page.locator('.search-field > input')
export const results = (page: Page): Locator => page.locator('.contact-search-item')

/** Opens the search by its shortcut, from wherever the focus is, and types into it. */
export async function searchFor(page: Page, text: string): Promise<void> {
  await searchField(page).waitFor()
  await page.keyboard.press('Control+k')
  await results(page).first().waitFor()
  await page.keyboard.type(text)
}

export async function openPersonalInfo(page: Page): Promise<void> {
  await page.locator('.user-info-avatar').click()
  await page.locator('[role="menuitem"]:has(.lucide-user)').click()
  await page.locator('.contact-info').waitFor()
}

/**
 * Picks a picture, as bytes or by its path, on the page of the personal information. A user who has a picture goes through
 * its menu.
 */
export async function pickAvatar(page: Page, file: Buffer | string): Promise<void> {
  const chooser = page.waitForEvent('filechooser')
  const avatar = page.locator('.own-avatar [role="button"]')
  // While a change is being saved, neither the picture nor its button is there.
  await avatar.waitFor()
  const hasPicture = await avatar.locator('img').isVisible()
  await avatar.click()
  if (hasPicture) await page.getByRole('menuitem').first().click()
  await (
    await chooser
  ).setFiles(typeof file === 'string' ? file : { name: 'me.png', mimeType: 'image/png', buffer: file })
}

export const sidebar = (page: Page): Locator => page.locator('.directory-sidebar')
export const directoryRows = (page: Page): Locator => page.locator('.directory-list-item')

/** Opens the page on which a group is made, since it has the directory beside it. */
export async function openDirectory(page: Page): Promise<void> {
  await openChatTab(page)
  await page.locator('button:has(.lucide-square-pen)').click()
  await directoryRows(page).first().waitFor()
}
