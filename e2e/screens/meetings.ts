// Meetings: the list with details and a past chat, the schedule form, and how a meeting recurs.
import type { Page } from 'playwright-core'
import { press } from '#e2e/chat/steps.ts'
import { fillMeeting, meetingRows, openMeetings, pickColleague } from '#e2e/meetings/steps.ts'
import type { Screen, Screens } from '#e2e/screens.ts'

const inMeetings =
  (screen: 'list' | 'schedule', then: (page: Page) => Promise<unknown>): Screen =>
  async (stage) => {
    const { page } = await stage.client('nora')
    await openMeetings(page, screen)
    await then(page)
    return page
  }

async function fill(page: Page): Promise<void> {
  await fillMeeting(page, 'Acceptance of pier 3 with the harbour authority', ['Mar 13, 2031', '09:00 AM'])
  for (const name of ['Amara Okonkwo', 'Søren Kjærgaard', 'Priya Raghunathan'])
    await pickColleague(page, name)
  await page.getByLabel('External participant').fill('o.whitcombe@whitcombe-sons')
  await press(page, 'Add')
  await page.getByRole('checkbox', { name: 'Recurring' }).click()
}

export default {
  meetings: inMeetings('list', (page) => meetingRows(page, 'Customers').first().click()),
  'meeting-chat': inMeetings('list', async (page) => {
    await press(page, 'Previous')
    await press(page, 'Chat history')
    await page.locator('.chat-records article').first().waitFor()
  }),
  'meeting-delete': inMeetings('list', (page) => press(page, 'Delete')),
  'meeting-schedule': inMeetings('schedule', fill),
  'meeting-recurrence': inMeetings('schedule', async (page) => {
    await fill(page)
    await press(page, 'Edit')
    await page.getByRole('combobox', { name: 'Recurrence' }).click()
    await page.getByRole('option', { name: 'Month' }).click()
  }),
} satisfies Screens
