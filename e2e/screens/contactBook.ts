// The contact book's form, import and merge.
import {
  csvOf,
  form,
  jobs,
  mainButton,
  openImport,
  openMergeOfDuplicates,
  openNewContact,
  pickFile,
} from '#e2e/contacts/book.ts'
import { openContacts } from '#e2e/contacts/tables.ts'
import type { Screens } from '#e2e/screens.ts'

export default {
  async 'book-form'(stage) {
    const { page } = await stage.client('nora')
    await openNewContact(page)
    await form(page).locator('[required]').first().fill('Ida')
    await form(page).locator('[type="email"]').fill('ida@zorn')
    await form(page).locator('[type="tel"]').fill('+46 70 174 06 50')
    await form(page).locator('.add').first().click()
    await page.keyboard.type('+46 70 174 06 50')
    await form(page).getByRole('combobox').nth(1).click()
    await page.getByRole('option').last().click()
    await form(page).locator('.multi-select input').click()
    await page.locator('.multi-select-option').first().click()
    return page
  },
  async 'book-import'(stage) {
    const { page } = await stage.client('nora')
    await openContacts(page, 'external')
    await openImport(page)
    return page
  },
  async 'book-template'(stage) {
    const { page } = await stage.client('nora')
    await openContacts(page, 'external')
    await openImport(page)
    await page.locator('.hint button').click()
    await page.getByRole('dialog').waitFor()
    return page
  },
  async 'book-jobs'(stage) {
    const { page } = await stage.client('nora')
    await openContacts(page, 'external')
    await openImport(page)
    await pickFile(page, 'hamburg-fair.csv', csvOf(8000, 'Zeller'))
    await mainButton(page).click()
    await page.locator('.csv-jobs-button').click()
    await jobs(page)
      .filter({ hasText: /\d{4}\/8000/ })
      .waitFor()
    return page
  },
  async 'book-merge'(stage) {
    const { page } = await stage.client('nora')
    await openMergeOfDuplicates(page)
    return page
  },
} satisfies Screens
