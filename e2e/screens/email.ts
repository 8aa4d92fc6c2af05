// Mails of customers, and the form that answers them.
import { attach, form, mail, openMails, press, text } from '#e2e/contactCentre/mails.ts'
import type { Screens } from '#e2e/screens.ts'

export default {
  async email(stage) {
    const { page } = await stage.agent('agnieszka')
    await openMails(page, 'Quote for the west route')
    await page.getByRole('article').first().getByRole('button', { name: 'Expand' }).click()
    await press(page, 'Reply')
    await form(page).getByText('To:').click()
    await text(page).focus()
    await page.keyboard.type('Dear Dana,')
    await page.keyboard.press('Enter')
    await page.keyboard.type('here are the prices.')
    stage.sandbox.control.centre.holdUpload('Prices of eight stations, revision C.csv')
    await attach(page, 'Prices of eight stations, revision C.csv', 'Station;Price')
    await form(page).getByRole('progressbar').waitFor()
    return page
  },
  async 'email-forward'(stage) {
    const { page } = await stage.agent('agnieszka')
    await openMails(page, 'The autumn letter')
    await page.locator('.conversation').getByRole('button', { name: 'Assign to me' }).click()
    await mail(page, 'jonas').locator('a').first().waitFor()
    await press(page, 'Forward')
    return page
  },
} satisfies Screens
