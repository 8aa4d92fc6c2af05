// Conversations with customers on the messaging channels.
import type { Page } from 'playwright-core'
import { press } from '#e2e/chat/steps.ts'
import { composer, openMessagingTab, ticketRow, topBar } from '#e2e/contactCentre/steps.ts'
import type { Screen, Screens } from '#e2e/screens.ts'

const withTicket =
  (text: string, then: (page: Page) => Promise<unknown>): Screen =>
  async (stage) => {
    const { page } = await stage.agent('agnieszka')
    await openMessagingTab(page)
    await ticketRow(page, text).locator('.lead').click()
    await then(page)
    return page
  }

export default {
  messaging: withTicket('Cups for station 4', async (page) => {
    await page.locator('.ticket-messages img').waitFor()
    await composer(page).fill('We send you two new ones')
  }),
  'messaging-whisper': withTicket('Cups for station 4', async (page) => {
    await page.getByRole('switch', { name: 'Private' }).check()
    await composer(page).fill('Samuel, who made the W-300?')
    await press(page, 'Options')
  }),
  'messaging-too-late': withTicket('Frost alarm', async (page) => {
    await page.getByText('More than 24 hours').waitFor()
    await press(topBar(page), 'Open')
  }),
  async 'messaging-none'(stage) {
    stage.sandbox.control.centre.startWith('nothing')
    const { page } = await stage.agent('agnieszka')
    await openMessagingTab(page)
    return page
  },
  async 'messaging-cut-off'(stage) {
    const page = await withTicket('Cups for station 4', () => Promise.resolve())(stage)
    const { centre } = stage.sandbox.control
    centre.refuse()
    centre.disconnect(stage.account('agnieszka').email)
    await page.getByText('Contact centre not connected').first().waitFor()
    return page
  },
  'messaging-unassigned': withTicket('Alaska', (page) => page.getByText('Assign to me').last().waitFor()),
} satisfies Screens
