// Text messages: a conversation, the people to write to, the sending numbers, and links to contacts.
import type { Page } from 'playwright-core'
import { press } from '#e2e/chat/steps.ts'
import type { Screen, Screens } from '#e2e/screens.ts'
import { composer, openConversation, openSmsTab, pane, writeTo } from '#e2e/sms/steps.ts'

const inSms =
  (name: string, then: (page: Page) => Promise<unknown>): Screen =>
  async (stage) => {
    const { page } = await stage.client('nora')
    await openSmsTab(page)
    await openConversation(page, name)
    await then(page)
    return page
  }

export default {
  sms: inSms('Mateus Carvalho', async (page) => {
    await composer(page).fill('I land at 11:20 and will come straight over')
    await page.locator('.picture img').waitFor()
  }),
  'sms-new': inSms('+46701740620', async (page) => {
    await press(page, 'New SMS')
    await page.getByRole('button', { name: 'Load more' }).waitFor()
  }),
  'sms-collapsed': inSms('Mateus Carvalho', async (page) => {
    await page.keyboard.press('Control+[')
    await page.getByRole('button', { name: 'Expand conversations' }).waitFor()
  }),
  'sms-link': inSms('+46313900650', async (page) => {
    await openConversation(page, '+46701740620')
    await press(page, 'Link contact')
    await page.locator('.link-contact-item').first().click()
    await press(page, 'Filter by sending number')
  }),
  'sms-contact-form': inSms('+46313900650', async (page) => {
    await openConversation(page, '+46701740620')
    await press(page, 'Link contact')
    await page.locator('.details-sidebar').getByRole('searchbox').fill('Camille')
    await page.locator('.link-contact-item', { hasText: 'Camille' }).click()
    await press(page, 'Link')
    await page.getByRole('dialog').getByRole('button', { name: 'Link' }).click()
    await page.locator('.link-contact-info').waitFor()
  }),
  'sms-numbers': inSms('Dana Whitfield', (page) => press(page, 'Start new conversation')),
  'sms-invalid-number': inSms('Mateus Carvalho', async (page) => {
    await writeTo(page, '202 555')
    await page.getByRole('dialog').waitFor()
  }),
  'sms-shared-number': inSms('+46313900650', (page) => press(page, 'Several users share this number')),
  'sms-destination': inSms('+46701740620', async (page) => {
    await press(page, 'New SMS')
    await pane(page).getByRole('searchbox').fill('Mateus')
    await press(pane(page), 'Mateus Carvalho')
    await page.getByRole('radiogroup').waitFor()
  }),
  'sms-delete': inSms('Mateus Carvalho', (page) => press(page, 'Delete SMS conversation')),
} satisfies Screens
