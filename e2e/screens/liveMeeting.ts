// A running meeting: its pictures, the panels and dialogs over them, and the small panel on every other screen.
import type { Page } from 'playwright-core'
import { openChatTab, press } from '#e2e/chat/steps.ts'
import { joinMeeting } from '#e2e/meetings/steps.ts'
import type { Screen, Screens } from '#e2e/screens.ts'
import type { ClientOptions } from '#e2e/stage.ts'
import { userIdOf } from '#sandbox/company/company.ts'

interface Setting extends ClientOptions {
  /** How many people are in the meeting beside Nora. */
  others?: number
}

const inMeeting =
  (then: (page: Page) => Promise<unknown>, { others = 8, ...options }: Setting = {}): Screen =>
  async (stage) => {
    const { meetings } = stage.sandbox.control
    const meeting = meetings.schedule({ host: stage.account('nora').email, is_public: 1 })
    meetings.start(meeting)
    const { page } = await stage.client('nora', options)
    await joinMeeting(page, meeting.number)
    const [first, second, third] = meetings.people(meeting, others)
    first?.raise(true)
    second?.speak()
    // A reaction shows only for a moment, so they keep coming.
    const reactions = setInterval(() => third?.react('applause'), 800)
    page.once('close', () => clearInterval(reactions))
    await then(page)
    return page
  }

const withoutDevices: ClientOptions['prepare'] = (context) =>
  context.addInitScript(() => {
    navigator.mediaDevices.enumerateDevices = () => Promise.resolve([])
    navigator.mediaDevices.getUserMedia = () => Promise.reject(new DOMException('None', 'NotFoundError'))
  })

const openPeople = (page: Page) => press(page, 'Participants')

async function openStatistics(page: Page): Promise<void> {
  await page.locator('.control-bar').getByRole('button', { name: 'Options', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Show statistics' }).click()
}

export default {
  'meeting-grid': inMeeting((page) => press(page, 'Switch to the grid'), { others: 20 }),
  'meeting-alone': inMeeting((page) => press(page, 'Select microphone'), {
    others: 0,
    prepare: withoutDevices,
  }),
  'meeting-compact': inMeeting(openChatTab),
  'meeting-record-reminder': inMeeting((page) => page.getByRole('dialog').waitFor(), {
    storage: { [`preferences-meeting-${userIdOf('101')}`]: JSON.stringify({ remindRecordOnJoin: true }) },
  }),
  'meeting-people': inMeeting(async (page) => {
    await openPeople(page)
    await page.locator('.participant-item').nth(3).click({ button: 'right' })
    await page.getByRole('menu').waitFor()
  }),
  'meeting-invite': inMeeting(async (page) => {
    await openPeople(page)
    await press(page, 'Invite')
    await page.getByRole('checkbox').first().click()
  }),
  'meeting-statistics'(stage) {
    stage.sandbox.control.meetings.losePackets(5)
    return inMeeting(openStatistics)(stage)
  },
  'meeting-leave': inMeeting((page) => press(page, 'Leave')),
} satisfies Screens
