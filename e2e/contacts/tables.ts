// The way to the contacts page, and the parts of a data table.
import type { Locator, Page } from 'playwright-core'

type Within = Page | Locator

export const table = (within: Within): Locator => within.locator('.data-table:visible')
export const tableRows = (within: Within): Locator => table(within).locator('.table-row')
export const header = (within: Within, columnId: string): Locator =>
  table(within).locator(`th[data-column-id="${columnId}"]`)
export const popover = (page: Page): Locator => page.locator('.filter-popover')
export const firstCells = (within: Within) => (): Promise<string[]> =>
  tableRows(within).locator('td:first-child .cut').allInnerTexts()

export const loaded = (within: Within): Promise<void> =>
  table(within).locator('[aria-busy="false"] .table-row').first().waitFor()

export async function openContacts(page: Page, tab?: 'external'): Promise<void> {
  await page.locator('nav .lucide-book-user').click()
  await loaded(page)
  if (!tab) return
  await page.getByRole('tab').last().click()
  await page.locator('#externalContacts').waitFor()
  await loaded(page)
}

export async function openFilter(page: Page, columnId: string): Promise<void> {
  await header(page, columnId).locator('.filter').press('Enter')
  await page.locator('.filter-popover:focus-within').waitFor()
}

export async function filterBy(page: Page, columnId: string, ...options: string[]): Promise<void> {
  await openFilter(page, columnId)
  for (const option of options) await popover(page).getByText(option, { exact: true }).click()
  await popover(page).locator('.primary').click()
}
