// How agents begin work and hand over what they have, and the WhatsApp templates that they send.
import type { Page } from 'playwright-core'
import { choose, command, ready } from '#e2e/calls/screen.ts'
import { press } from '#e2e/chat/steps.ts'
import { openMessagingTab, ticketRow, topBar } from '#e2e/contactCentre/steps.ts'
import { openDashboard, row } from '#e2e/dashboards/steps.ts'
import type { Screen, Screens } from '#e2e/screens.ts'

const besideTicket =
  (then: (page: Page) => Promise<unknown>): Screen =>
  async (stage) => {
    stage.sandbox.control.centre.agent('2002').login()
    const { page } = await stage.agent('agnieszka')
    await openMessagingTab(page)
    await ticketRow(page, 'Cups for station 4').locator('.lead').click()
    await then(page)
    return page
  }

const inTemplates =
  (then: (page: Page) => Promise<unknown>): Screen =>
  async (stage) => {
    const { page } = await stage.agent('samuel', 'Supervisor')
    await page.getByRole('navigation').getByText('Settings').click()
    await page.getByText('WhatsApp templates').click()
    await row(page, 'service_due').waitFor()
    await then(page)
    return page
  }

async function write(page: Page, title: string): Promise<void> {
  await press(page, 'New template')
  await page.getByRole('textbox', { name: 'Title' }).fill(title)
  await page.getByRole('combobox', { name: 'Language' }).click()
  await page.getByRole('option', { name: 'English' }).click()
  await page.getByLabel('Message', { exact: true }).fill('The sensor {{1}} at {{2}} is due on {{3}}')
}

export default {
  async 'agent-menu'(stage) {
    const { page } = await stage.agent('agnieszka')
    await page.locator('.agent-status').click()
    await choose(page, 'Paused')
    await choose(page, 'Lunch')
    await page.getByText('Paused - Lunch').click()
    await page.getByRole('menuitem', { name: 'Paused' }).hover()
    return page
  },
  'transfer-ticket': besideTicket(async (page) => {
    await press(topBar(page), 'Transfer')
    await page.getByRole('combobox', { name: 'Agents (optional)' }).click()
  }),
  async 'transfer-queue-call'(stage) {
    stage.sandbox.control.centre.call('501')
    const { page } = await stage.agent('samuel', 'Supervisor')
    await openDashboard(page, 'Active conversations')
    await press(row(page, 'Support'), 'Select action')
    await choose(page, 'Transfer')
    await page.getByRole('combobox', { name: 'Agent' }).fill('Agnieszka')
    await page.keyboard.press('Enter')
    return page
  },
  async 'transfer-to-agent'(stage) {
    const { centre, calls } = stage.sandbox.control
    centre.agent('2002').login()
    const { page, email } = await stage.agent('agnieszka')
    await ready(page)
    calls.ring(email)
    await command(page, 'Answer').click()
    await command(page, 'Transfer').click()
    await page.getByRole('radio', { name: 'Agent' }).check()
    await page.locator('.directory-list-item', { hasText: 'Samuel' }).click()
    return page
  },
  'template-picker': besideTicket((page) => press(page, 'Choose a template')),
  'template-to-send': besideTicket(async (page) => {
    await press(page, 'Choose a template')
    await press(page, 'service_due')
    await page.getByLabel('Placeholder 1').fill('Aaliyah')
  }),
  templates: inTemplates((page) => press(row(page, 'service_due'), 'Select action')),
  'template-form': inTemplates((page) => write(page, 'Calibration Due!')),
  'template-review': inTemplates(async (page) => {
    await write(page, 'calibration_due')
    await press(page, 'Preview')
    await page.getByLabel('Placeholder 1').fill('LF-4471-C')
  }),
  async 'group-member'(stage) {
    const { page } = await stage.agent('samuel', 'Supervisor')
    await page.getByRole('navigation').getByText('Dashboard', { exact: true }).click()
    await page.getByText('Ring groups', { exact: true }).click()
    await openDashboard(page, 'Members')
    await row(page, 'Nora').hover()
    await press(row(page, 'Nora'), 'Member information')
    return page
  },
} satisfies Screens
