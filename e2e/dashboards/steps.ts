// Getting about on the dashboards.
import type { Locator, Page } from 'playwright-core'

export async function openDashboard(page: Page, tab: string): Promise<void> {
  await page.getByRole('navigation').getByText('Dashboard', { exact: true }).click()
  await page.getByRole('tab', { name: tab, exact: true }).click()
}

/** In the table that shows. */
export const row = (page: Page, text: string): Locator =>
  page.locator('.table-row:visible', { hasText: text }).first()

/** In milliseconds. For whoever has just signed in: the dashboards read it when they first show. */
export async function setRefreshRates(page: Page, rate: number): Promise<void> {
  await page.evaluate((milliseconds) => {
    const config = Object.keys(localStorage).find((key) => key.startsWith('cc-lite-config-')) ?? ''
    const names = ['ergWallboard', 'queueWallboard', 'liveCalls', 'members']
    const rates = Object.fromEntries(names.map((name) => [`${name}RefreshRate`, milliseconds]))
    localStorage.setItem(config.replace('config', 'refresh-rates'), JSON.stringify(rates))
  }, rate)
}
