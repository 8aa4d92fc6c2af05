// Shared screens in a meeting: somebody else's, and the choice of what to share.
import type { Page } from 'playwright-core'
import { press } from '#e2e/chat/steps.ts'
import { joinMeeting } from '#e2e/meetings/steps.ts'
import type { Screens } from '#e2e/screens.ts'
import type { Stage } from '#e2e/stage.ts'

async function meet(stage: Stage, page: Page) {
  const { meetings } = stage.sandbox.control
  const meeting = meetings.schedule({ host: stage.account('tomasz').email, is_public: 1 })
  meetings.start(meeting)
  const people = meetings.people(meeting, 3)
  await joinMeeting(page, meeting.number)
  return people
}

export default {
  async 'meeting-shared-screen'(stage) {
    const { page } = await stage.client('nora')
    const [tomasz, amara] = await meet(stage, page)
    tomasz?.share(true)
    amara?.speak()
    await page.locator('.screen-sharing').getByText('Speaking').waitFor()
    await press(page, 'Show the participants')
    return page
  },
  async 'meeting-share-choice'(stage) {
    const { page } = await stage.desktop('nora')
    await meet(stage, page)
    await press(page, 'Share screen')
    await page.getByRole('dialog').locator('.picture-choice button').first().click()
    return page
  },
} satisfies Screens
