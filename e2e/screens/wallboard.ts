// The dashboards of ring groups: the wallboard, and the tables that its figures lead to.
import type { Page } from 'playwright-core'
import { press } from '#e2e/chat/steps.ts'
import { openDashboard, row } from '#e2e/dashboards/steps.ts'
import type { Screen, Screens } from '#e2e/screens.ts'

const onTab =
  (tab: string, then?: (page: Page) => Promise<unknown>): Screen =>
  async (stage) => {
    const { page } = await stage.client('tomasz')
    for (const group of ['603', '603', '602']) stage.sandbox.control.centre.call(group)
    await openDashboard(page, tab)
    await then?.(page)
    return page
  }

export default {
  'dashboard-wallboard': onTab('Wallboard', (page) => page.getByText('%').first().waitFor()),
  'dashboard-live-calls': onTab('Live calls', (page) => page.locator('.table-row:visible').first().waitFor()),
  async 'dashboard-wallboard-window'(stage) {
    const page = await onTab('Wallboard')(stage)
    const [window] = await Promise.all([
      page.context().waitForEvent('page'),
      press(page, 'Open in its own window'),
    ])
    // The window has to show its page first, or a picture of it may never come.
    await window.getByText('%').first().waitFor()
    return window
  },
  async 'dashboard-without-figures'(stage) {
    const { page } = await stage.client('tomasz')
    stage.sandbox.control.addFault({ kind: 'answer', path: '/api/org/default/', status: 503 })
    await openDashboard(page, 'Live calls')
    await page.getByText('could not be loaded').first().waitFor()
    return page
  },
  'dashboard-members': onTab('Members', async (page) => {
    await row(page, 'Workshop').getByRole('button').click()
    await page.getByRole('dialog').waitFor()
  }),
} satisfies Screens
