// The ways through the chat screens that journeys, pictures and benchmarks share.
import type { Locator, Page } from 'playwright-core'
import type { ClientOptions } from '#e2e/stage.ts'
import { userIdOf } from '#sandbox/company/company.ts'

/** Nora's preference by which unread messages in threads count among her unread messages. */
export const COUNTING_THREADS: ClientOptions = {
  storage: {
    [`preferences-chat-${userIdOf('101')}`]: JSON.stringify({ includeThreadsInTotalUnreadCount: true }),
  },
}

export const sidebar = (page: Page): Locator => page.locator('#conversationsSidebar')

export const row = (page: Page, name: string): Locator =>
  sidebar(page).locator('.conversation-row', { has: page.getByRole('button', { name, exact: true }) })

export const rowNames = (page: Page): Promise<string[]> => sidebar(page).locator('.row-name').allInnerTexts()

export const messages = (page: Page): Locator => page.locator('#chat-messages-list')

export const composer = (page: Page): Locator => page.locator('#chat-message-box-container-id textarea')

export async function openChatTab(page: Page): Promise<void> {
  await page.locator('nav .lucide-message-square').first().click()
  await sidebar(page).locator('#conversations-dropdown').waitFor()
  await sidebar(page).locator('.status-bar').waitFor({ state: 'hidden' })
}

export async function openChat(page: Page, name: string): Promise<void> {
  await row(page, name).locator('.lead').click()
  await row(page, name).and(page.locator('.selected')).waitFor()
  await messages(page).waitFor()
}

/**
 * Presses a button of a row. A row that has just come takes no press for a moment, in which Playwright would scroll the list to
 * try the button in other places. The end of that scrolling would close the menu that the button opens.
 */
export async function pressInRow(button: Locator): Promise<void> {
  await button.evaluate(async (element) => {
    while (getComputedStyle(element).pointerEvents === 'none') await new Promise(requestAnimationFrame)
  })
  await button.click()
}

/** Does the same with the first button of that name. */
export const press = (within: Page | Locator, name: string): Promise<void> =>
  pressInRow(within.getByRole('button', { name, exact: true }).first())

export const choose = (page: Page, name: string): Promise<void> =>
  page.getByRole('menuitem', { name, exact: true }).click()

export const search = (page: Page, text: string): Promise<void> =>
  sidebar(page).getByRole('searchbox').fill(text)

export async function chooseForMessage(page: Page, text: string, entry: string): Promise<void> {
  await messages(page).getByText(text).click({ button: 'right' })
  await choose(page, entry)
}
