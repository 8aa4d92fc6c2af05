// The ways into a meeting.
import type { Page } from 'playwright-core'
import { press } from '#e2e/chat/steps.ts'
import { joinMeeting, openPreJoin } from '#e2e/meetings/steps.ts'
import type { Screen, Screens } from '#e2e/screens.ts'

const beforeMeeting =
  (then: (page: Page) => Promise<unknown>): Screen =>
  async (stage) => {
    const { page } = await stage.client('nora')
    await openPreJoin(page, '4711')
    await press(page, 'Camera')
    await page.locator('video').waitFor()
    await then(page)
    return page
  }

const inMeeting =
  (then: (page: Page) => Promise<unknown>): Screen =>
  async (stage) => {
    const { meetings } = stage.sandbox.control
    const meeting = meetings.schedule({ host: stage.account('nora').email, is_public: 1 })
    meetings.start(meeting)
    const { page } = await stage.client('nora')
    await joinMeeting(page, meeting.number)
    const [first, second] = meetings.people(meeting, 8)
    first?.raise(true)
    second?.speak()
    await then(page)
    return page
  }

const openPeople = (page: Page) => press(page, 'Participants')

async function openStatistics(page: Page): Promise<void> {
  await page.locator('.control-bar').getByRole('button', { name: 'Options', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Show statistics' }).click()
}

export default {
  'meeting-guest': (stage) => stage.guest('4711', 'Oliver Whitcombe'),
  'meeting-people': inMeeting(openPeople),
  'meeting-invite': inMeeting(async (page) => {
    await openPeople(page)
    await press(page, 'Invite')
    await page.getByRole('checkbox').first().click()
  }),
  'meeting-statistics': inMeeting(openStatistics),
  'meeting-leave': inMeeting((page) => press(page, 'Leave')),
  'meeting-before': beforeMeeting(() => Promise.resolve()),
  'meeting-backgrounds': beforeMeeting((page) => press(page, 'Background effects')),
} satisfies Screens
