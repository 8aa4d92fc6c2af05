// A CRM's panel beside an SMS conversation, and the CRMs' page of the settings.
import { press } from '#e2e/chat/steps.ts'
import { card, chooseOption, openSms, panel, UNLINKED } from '#e2e/crm/steps.ts'
import { openSettings } from '#e2e/preferences/steps.ts'
import type { Screens } from '#e2e/screens.ts'

export default {
  async 'crm-record'(stage) {
    const { page } = await stage.client('nora')
    await openSms(page, 'Marcus Bell')
    await page.locator('.linked-object').waitFor()
    return page
  },
  async 'crm-matches'(stage) {
    const { page } = await stage.client('nora')
    await openSms(page, UNLINKED)
    await panel(page).getByText('3 matches found').waitFor()
    return page
  },
  async 'crm-linking'(stage) {
    const { page } = await stage.client('nora')
    await openSms(page, UNLINKED)
    await press(panel(page), 'Link or create a record')
    await panel(page).getByText('Grace Okafor').click()
    return page
  },
  async 'crm-form'(stage) {
    const { page } = await stage.client('nora')
    await openSms(page, 'Marcus Bell')
    await page.locator('.linked-object').waitFor()
    await chooseOption(page, 'Edit')
    await page.locator('.pickers').scrollIntoViewIfNeeded()
    return page
  },
  async 'crm-settings'(stage) {
    const { page } = await stage.client('nora')
    await openSettings(page, 'CRM')
    await press(card(page, 'Quillbook'), 'Connect')
    await page.getByRole('dialog').waitFor()
    return page
  },
} satisfies Screens
