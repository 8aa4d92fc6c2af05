// The contact centre's dashboards: agents, queues, conversations, and an agent's own day.
import type { Page } from 'playwright-core'
import { openDashboard, row } from '#e2e/dashboards/steps.ts'
import type { Screen, Screens } from '#e2e/screens.ts'

const onTab =
  (tab: string, then?: (page: Page) => Promise<unknown>): Screen =>
  async (stage) => {
    const { page } = await stage.agent('samuel', 'Supervisor')
    const { centre } = stage.sandbox.control
    centre.call('501')
    centre.call('502', '102')
    await openDashboard(page, tab)
    await then?.(page)
    return page
  }

export default {
  'dashboard-agents': onTab('Agents', async (page) => {
    await row(page, 'Agnieszka').hover()
    await row(page, 'Agnieszka').getByRole('button', { name: 'Info' }).click()
  }),
  'dashboard-filter': onTab('Agents', async (page) => {
    await page.getByRole('searchbox').last().fill('Nobody')
    await page.getByRole('button', { name: 'Filter' }).first().click()
  }),
  'dashboard-queue-wallboard': onTab('Wallboard'),
  'dashboard-queues': onTab('Queues', (page) => row(page, 'Support').waitFor()),
  'dashboard-active': onTab('Active conversations', async (page) => {
    await row(page, 'Support').getByRole('button', { name: 'Select action' }).click()
    await page.getByRole('menu').waitFor()
  }),
  'dashboard-closed': onTab('Closed conversations', (page) => page.locator('.table-row').first().waitFor()),
  'dashboard-performance': onTab('My performance'),
} satisfies Screens
