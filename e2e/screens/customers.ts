// Who a customer is and what they have written before: beside a chat, a call or an SMS, and from the contact book.
import type { Page } from 'playwright-core'
import { press } from '#e2e/chat/steps.ts'
import {
  callCustomer,
  details,
  entries,
  former,
  openChatOf,
  openFormer,
} from '#e2e/contactCentre/customers.ts'
import { actOn, findInBook } from '#e2e/contacts/book.ts'
import { openContacts } from '#e2e/contacts/tables.ts'
import type { Screen, Screens } from '#e2e/screens.ts'
import { customers } from '#sandbox/company/outsiders.ts'

const besideChat =
  (then: (page: Page) => Promise<unknown>): Screen =>
  async (stage) => {
    stage.sandbox.control.centre.write('The cups are cracked again')
    const { page } = await stage.agent('agnieszka')
    await openChatOf(page, customers.helga.name)
    await entries(page).first().waitFor()
    await then(page)
    return page
  }

export default {
  customer: besideChat((page) =>
    details(page).getByRole('textbox', { name: 'Notes' }).fill('Has two masts.\nPrefers WhatsApp.'),
  ),
  'customer-history': besideChat(async (page) => {
    await openFormer(page, 'livechat')
    await former(page).locator('.bubble').first().waitFor()
  }),
  'customer-recording': besideChat(async (page) => {
    await openFormer(page, 'voice')
    await former(page).locator('[aria-busy="false"]').waitFor()
  }),
  async 'customer-call'(stage) {
    const { page } = await stage.agent('agnieszka')
    await callCustomer(page, customers.helga.number)
    return page
  },
  async 'customer-in-book'(stage) {
    const { page } = await stage.agent('agnieszka')
    await openContacts(page, 'external')
    await findInBook(page, 'Helga')
    await actOn(page, 'Helga', 'clock')
    await openFormer(page, 'livechat')
    await press(page, 'Expand')
    return page
  },
} satisfies Screens
