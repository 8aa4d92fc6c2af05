// Getting about on the dashboards.
import type { Locator, Page } from 'playwright-core'

export async function openDashboard(page: Page, tab: string): Promise<void> {
  await page.getByRole('navigation').getByText('Dashboard', { exact: true }).click()
  await page.getByRole('tab', { name: tab, exact: true }).click()
}

/** In the table that shows. */
export const row = (page: Page, text: string): Locator =>
  page.locator('.table-row:visible', { hasText: text }).first()
