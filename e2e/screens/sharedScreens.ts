// Shared screens in a meeting: somebody else's beside the chat, and the choice of what to share.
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
    const [tomasz, amara, third] = await meet(stage, page)
    tomasz?.share(true)
    amara?.speak()
    tomasz?.write('Does the crane stop at 28 now? The driver still has 24 on his sheet.')
    third?.write('هل يشمل ذلك الرصيف الخامس؟')
    await page.locator('.screen-sharing').getByText('Speaking').waitFor()
    await press(page, 'Show the participants')
    await press(page, 'Chat')
    const box = page.getByPlaceholder('Type a message')
    await box.fill('28, since Tuesday.')
    await box.press('Enter')
    await page.locator('.meeting-chat input[type=file]').setInputFiles({
      name: 'Gust limits for all piers.csv',
      mimeType: 'text/csv',
      buffer: Buffer.from('pier;28'),
    })
    await page.locator('.meeting-chat article', { hasText: 'Gust limits' }).waitFor()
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
