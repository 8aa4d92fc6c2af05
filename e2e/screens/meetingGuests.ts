// The ways into a meeting.
import type { Page } from 'playwright-core'
import { press } from '#e2e/chat/steps.ts'
import { openPreJoin } from '#e2e/meetings/steps.ts'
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

export default {
  'meeting-before': beforeMeeting(() => Promise.resolve()),
  'meeting-backgrounds': beforeMeeting((page) => press(page, 'Background effects')),
} satisfies Screens
