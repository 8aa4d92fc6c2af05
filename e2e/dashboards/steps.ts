// The steps on the dashboards that journeys and pictures share.
import type { Locator, Page } from 'playwright-core'

export async function openDashboard(page: Page, tab: string): Promise<void> {
  await page.getByRole('navigation').getByText('Dashboard', { exact: true }).click()
  await page.getByRole('tab', { name: tab, exact: true }).click()
}

/** A row of the table that is in view. */
export const row = (page: Page, text: string): Locator =>
  page.locator('.table-row:visible', { hasText: text }).first()

/**
 * Sets how often the dashboards ask for new figures, in milliseconds. They read it when they first show, so this has to
 * come right after the sign-in.
 */
export async function setRefreshRates(page: Page, rate: number): Promise<void> {
  await page.evaluate((milliseconds) => {
    const config = Object.keys(localStorage).find((key) => key.startsWith('cc-lite-config-')) ?? ''
    const names = ['ergWallboard', 'queueWallboard', 'liveCalls', 'members']
    const rates = Object.fromEntries(names.map((name) => [`${name}RefreshRate`, milliseconds]))
    localStorage.setItem(config.replace('config', 'refresh-rates'), JSON.stringify(rates))
  }, rate)
}
