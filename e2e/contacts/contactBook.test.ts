// Writing the contact book: the form, the import and the merge, from the table and back to it.
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { violations } from '#e2e/axe.ts'
import { openChatTab } from '#e2e/chat/steps.ts'
import {
  actOn,
  BOOK,
  csvOf,
  findInBook,
  form,
  jobs,
  mainButton,
  openImport,
  openMergeOfDuplicates,
  openNewContact,
  pickFile,
} from '#e2e/contacts/book.ts'
import { withFewMessages } from '#e2e/contacts/steps.ts'
import { firstCells, openContacts, tableRows } from '#e2e/contacts/tables.ts'
import { test } from '#e2e/journey.ts'

const toast = (page: Page, text: string) => page.locator('.toast-message', { hasText: text }).waitFor()
const confirm = (page: Page, name: string) => page.getByRole('dialog').getByRole('button', { name }).click()

test.beforeEach(({ stage }) => withFewMessages(stage))

test('a contact of a department is made, found, edited in spite of two failures, and called', async ({
  stage,
}) => {
  const { control } = stage.sandbox
  const { page, email, errors } = await stage.client('nora')
  const field = (label: string) => form(page).getByLabel(label, { exact: true })
  await openNewContact(page)
  await field('First name').fill('Ida')
  await openChatTab(page)
  await openNewContact(page)
  expect(await field('First name').inputValue()).toBe('Ida')
  await field('Last name').fill('Zorn')
  await field('E-mail 1').fill('ida@')
  await field('Phone 1').fill('0046701740650')
  await form(page).getByRole('button', { name: 'Add phone' }).click()
  await page.keyboard.type('0046701740650')
  await field('Visibility').click()
  await page.getByRole('option', { name: 'Department' }).click()
  expect(await form(page).getByRole('alert').allInnerTexts()).toEqual([
    'Please choose a department.',
    'This number is listed twice.',
    'This number is listed twice.',
    'This is not a valid e-mail address.',
  ])
  expect(await mainButton(page).isDisabled()).toBe(true)
  await field('Departments').click()
  await page.getByRole('option', { name: 'Sales' }).click()
  await page.keyboard.press('Escape')
  expect(await violations(page, '.contacts')).toEqual([])
  await field('Phone 2').fill('0046701740651')
  await field('E-mail 1').fill('ida@zorn.example')
  await page.keyboard.press('Enter')

  await findInBook(page, 'Zorn')
  await actOn(page, 'Ida Zorn', 'pencil')
  await field('Company').fill('Zorn Marine')
  await openChatTab(page)
  await openContacts(page, 'external')
  await actOn(page, 'Ida Zorn', 'pencil')
  await expect.poll(() => field('Company').inputValue()).toBe('Zorn Marine')
  const values = () =>
    form(page)
      .locator('input')
      .evaluateAll((all: HTMLInputElement[]) => all.map(({ value }) => value))
  const typed = await values()
  const path = `${BOOK}/${new URL(page.url()).searchParams.get('contactId')}`
  for (const [status, text] of [
    [403, 'not allowed to edit'],
    [500, 'could not be updated'],
  ] as const) {
    control.addFault({ kind: 'answer', path, status, body: '{"message":"0403 is taken"}', times: 1 })
    await Promise.all([toast(page, text), mainButton(page).click()])
    expect(await values()).toEqual(typed)
  }
  await mainButton(page).click()
  const row = tableRows(page).filter({ hasText: /Ida Zorn.*\(\+1\).*ida@zorn.example.*Zorn Marine.*Sales/ })
  await row.getByRole('button', { name: '+46 70 174 06 50' }).click()
  await expect.poll(() => JSON.stringify(control.calls.lastDialled(email))).toContain('46701740650')
  expect(errors).toEqual([])
})

test('2,000 rows are imported, a second import is cancelled, and so is an upload', async ({ stage }) => {
  const { page, errors } = await stage.client('nora')
  const button = page.locator('.csv-jobs-button')
  await openContacts(page, 'external')
  await findInBook(page, 'Zeller')
  await openImport(page)
  await pickFile(page, 'leads.txt', 'first_name')
  await toast(page, 'Only .csv files')
  await pickFile(page, 'big.csv', '', 10 * 1024 * 1024 + 1)
  await toast(page, '10 MB')
  expect(await mainButton(page).isDisabled()).toBe(true)
  await page.getByRole('button', { name: 'see the template' }).click()
  await page.locator('.csv-template li b').first().waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await pickFile(page, 'leads.CSV', csvOf(2000, 'Zeller'))
  expect(await violations(page, '.contacts')).toEqual([])
  // The import takes only seconds, so the page hears of its end only after the test has seen it running.
  const seenRunning = Promise.withResolvers<undefined>()
  await page.route(/csv\/status/, (route) => seenRunning.promise.then(() => route.continue()))
  await mainButton(page).click()

  await button.locator('.progress-circle-stroke').waitFor()
  await button.click()
  await jobs(page)
    .filter({ hasText: /Syncing \d+\/2000/ })
    .getByRole('progressbar')
    .waitFor()
  seenRunning.resolve(undefined)
  await jobs(page)
    .filter({ hasText: /Total 2000\s*New 2000\s*Failed 0\s*Updated 0/ })
    .waitFor()
  await tableRows(page).filter({ hasText: 'Lead0 Zeller' }).waitFor()
  expect(await violations(page, '.table-top-bar')).toEqual([])
  await jobs(page).last().scrollIntoViewIfNeeded()
  await expect.poll(() => jobs(page).count()).toBe(13)
  await page.keyboard.press('Escape')

  await openImport(page)
  expect(await mainButton(page).isDisabled()).toBe(true)
  await pickFile(page, 'more.csv', csvOf(20_000, 'Young'))
  await mainButton(page).click()
  await button.click()
  await jobs(page).filter({ hasText: 'Syncing' }).getByRole('button').click()
  await jobs(page)
    .filter({ hasText: /more.csv.*Cancelled/ })
    .waitFor()
  expect(await button.locator('.progress-circle-stroke').count()).toBe(0)
  await page.keyboard.press('Escape')

  const row = jobs(page).filter({ hasText: 'slow.csv' })
  await openImport(page)
  await pickFile(page, 'slow.csv', csvOf(100, 'Zeller'))
  await page.route(/csv\/upload/, () => undefined)
  await Promise.all([toast(page, 'Uploading the file'), mainButton(page).click()])
  await page.locator('.csv-jobs-button:has(.progress-circle-stroke)').click()
  await row.filter({ hasText: /Uploading.*\(0%\)/ }).waitFor()
  await Promise.all([toast(page, 'cancelled'), row.getByRole('button', { name: 'Cancel' }).click()])
  await row.getByRole('button', { name: 'Remove' }).click()
  await row.waitFor({ state: 'detached' })
  await jobs(page).first().waitFor()
  expect(errors).toEqual([])
})

test('three duplicates become one, in spite of an unknown id, a reload and a failure', async ({ stage }) => {
  const { page, errors } = await stage.client('nora')
  // A page that is loaded anew has no password, and needs the REST tokens that the last page has stored.
  await page.waitForFunction(() => Object.keys(localStorage).some((key) => key.startsWith('refresh-token-')))
  await page.goto(new URL('/contacts/merge-contacts?contactId=1&mergeFrom=2,999', page.url()).href)
  await toast(page, 'contacts could not be loaded')
  await page.waitForURL((address) => !address.searchParams.has('mergeFrom'))
  expect(await mainButton(page).isDisabled()).toBe(true)

  await openMergeOfDuplicates(page)
  expect(await violations(page, '.contacts')).toEqual([])
  await page.reload()
  const notes = page.getByRole('radio', { name: 'Met at the fair' })
  await notes.check()
  await page.getByRole('checkbox', { name: '+46 70 174 06 20' }).last().click()
  await page.getByRole('checkbox', { name: 'jp@skagenwind' }).click()

  stage.sandbox.control.addFault({ kind: 'answer', path: `${BOOK}/merge/5`, status: 500, times: 1 })
  await mainButton(page).click()
  await confirm(page, 'Merge')
  await toast(page, 'could not be merged')
  expect(await notes.isChecked()).toBe(true)

  await mainButton(page).click()
  await confirm(page, 'Merge')
  await toast(page, 'were merged')
  await findInBook(page, 'Peters')
  await expect.poll(firstCells(page)).toEqual(['Jonas Petersen'])
  expect(await tableRows(page).textContent()).toMatch(
    /\(\+1\).*jp@skagenwind.*Skagen Wind A\/S.*Met at the fair/,
  )
  expect(errors).toEqual([])
})
