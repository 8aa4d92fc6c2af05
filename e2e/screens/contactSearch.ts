// The search for colleagues, and the dialogs about one.
import type { Page } from 'playwright-core'
import { call, choose, command, confirm, ready } from '#e2e/calls/screen.ts'
import {
  directoryRows,
  openDirectory,
  openPersonalInfo,
  pickAvatar,
  searchFor,
  sidebar,
} from '#e2e/contacts/steps.ts'
import type { Screens } from '#e2e/screens.ts'
import type { DndEvent, NudgeEvent } from '#ui/session/account.wire.ts'

async function findMateus(page: Page): Promise<Page> {
  await searchFor(page, 'mateus')
  await page.locator('.contact-search-item-actions').waitFor()
  return page
}

export default {
  async search(stage) {
    const { page, email } = await stage.client('nora')
    await searchFor(page, 'a')
    stage.sandbox.control.pushText(email, '{"type":"event","event":"event_dnd","extension":"101","dnd":1}')
    stage.sandbox.control.pushText(email, '{"type":"event","event":"event_callerid","block":1,"next":0}')
    await page.locator('.top-bar .indicator').waitFor()
    return page
  },
  async 'search-departments'(stage) {
    const { page } = await stage.client('nora')
    await searchFor(page, 'an')
    await page.locator('.search-field .selector').click()
    await page.getByRole('option', { name: 'Sales' }).click()
    await page.locator('.search-field .selector').click()
    return page
  },
  async 'search-action'(stage) {
    const page = await findMateus((await stage.client('nora')).page)
    await page.keyboard.press('Enter')
    await page.getByRole('dialog').waitFor()
    return page
  },
  async 'colleague-unavailable'(stage) {
    const page = await findMateus((await stage.client('nora')).page)
    await page.locator('.contact-search-item-actions button').first().click()
    await page.getByRole('dialog').waitFor()
    return page
  },
  async 'colleague-information'(stage) {
    const page = await findMateus((await stage.client('nora')).page)
    await page.locator('.contact-search-item-actions button').last().click()
    await page.locator('[role="menuitem"]:has(.lucide-info)').click()
    await page.locator('.contact-info img').waitFor()
    return page
  },
  async 'colleague-available'(stage) {
    const { page, email } = await stage.client('nora')
    function setDnd(dnd: DndEvent['dnd']) {
      const event: DndEvent = { type: 'event', event: 'event_dnd', extension: '102', dnd }
      stage.sandbox.control.push(email, event)
    }
    await searchFor(page, 'tom')
    setDnd(1)
    await page.locator('.contact-search-item-actions button').first().click()
    await confirm(page, 'Call when available')
    setDnd(0)
    await page.getByText('is now available').waitFor()
    return page
  },
  async 'attention-ask'(stage) {
    const { page } = await stage.client('nora')
    await searchFor(page, 'echo')
    await page.locator('.contact-search-item-actions button').last().click()
    await choose(page, 'Ask for attention')
    await page.getByRole('dialog').waitFor()
    return page
  },
  async 'attention-needed'(stage) {
    const { page, email } = await stage.client('nora')
    await ready(page)
    const nudge: NudgeEvent = { type: 'event', event: 'event_ue_nudge', from: '102' }
    stage.sandbox.control.push(email, nudge)
    await page.getByRole('dialog').waitFor()
    return page
  },
  async directory(stage) {
    const { page } = await stage.client('nora')
    await openDirectory(page)
    await directoryRows(page).nth(1).click()
    await sidebar(page).locator('.department-button').click()
    await page.getByRole('menu').waitFor()
    return page
  },
  async 'directory-external'(stage) {
    const { page } = await stage.client('nora')
    await call(page, '300')
    await command(page, 'Transfer').click()
    await sidebar(page).locator('.department-button').click()
    await page.getByRole('menuitem').nth(2).click()
    await sidebar(page).getByRole('checkbox').nth(1).click()
    await page.locator('.call-info [draggable="true"]').hover()
    await page.mouse.down()
    await sidebar(page).locator('.list-row').nth(3).hover()
    await sidebar(page).locator('.half').nth(7).hover()
    return page
  },
  async 'personal-information'(stage) {
    const { page } = await stage.client('nora')
    await openPersonalInfo(page)
    await page.locator('.phone-numbers .add').click()
    return page
  },
  async 'avatar-editor'(stage) {
    const { page } = await stage.client('nora')
    await openPersonalInfo(page)
    await pickAvatar(page, await page.screenshot())
    await page.locator('.vue-rectangle-stencil').waitFor()
    return page
  },
} satisfies Screens
