// The ways into a meeting, and what its guests see before and after it.
import type { Page } from 'playwright-core'
import { press } from '#e2e/chat/steps.ts'
import { leaveMeeting, openPreJoin } from '#e2e/meetings/steps.ts'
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

const asGuest =
  (hasBegun: boolean, then: (page: Page) => Promise<unknown>): Screen =>
  async (stage) => {
    const { meetings } = stage.sandbox.control
    const host = stage.account('nora').email
    const name = 'Acceptance of pier 3 with the harbour authority'
    const meeting = meetings.schedule({ host, name, is_public: 1 })
    if (hasBegun) meetings.start(meeting)
    const page = await stage.guest(meeting.number, 'Oliver Whitcombe')
    await press(page, 'Join')
    await then(page)
    return page
  }

export default {
  'meeting-guest': (stage) => stage.guest('4711', 'Oliver Whitcombe'),
  'meeting-guest-waits': asGuest(false, (page) => page.getByText('Waiting for').waitFor()),
  'meeting-guest-has-left': asGuest(true, async (page) => {
    await leaveMeeting(page)
    await page.getByText('You have left').waitFor()
  }),
  'meeting-before': beforeMeeting(() => Promise.resolve()),
  'meeting-backgrounds': beforeMeeting((page) => press(page, 'Background effects')),
} satisfies Screens
