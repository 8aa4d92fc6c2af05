// Servers whose every text ends with endless accents. Users can still work on every screen.
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { press } from '#e2e/chat/steps.ts'
import { openDashboard } from '#e2e/dashboards/steps.ts'
import { test } from '#e2e/journey.ts'
import { joinMeeting, meetingRows } from '#e2e/meetings/steps.ts'
import { endlessTexts, LONGEST_TASK_MS, watchTasks } from '#e2e/messages/hostileThings.ts'
import { signIn, type AgentSignIn } from '#e2e/signIn.ts'

const [accents = ''] = endlessTexts

/** Waits until a text with such accents shows in that place. */
const untilShown = (page: Page, place: string): Promise<void> =>
  page.locator(place).filter({ hasText: '\u0301', visible: true }).first().waitFor()

async function openEach(page: Page, places: Record<string, string>): Promise<void> {
  for (const [address, place] of Object.entries(places)) {
    await page.evaluate((path) => {
      history.pushState({}, '', path)
      dispatchEvent(new PopStateEvent('popstate', { state: {} }))
    }, address)
    await untilShown(page, place)
  }
}

test('no pile of accents from any server stops the page, from the sign-in on', async ({ stage }) => {
  const { chat, sms, meetings } = stage.sandbox.control
  chat.say('tomasz', chat.between('nora', 'tomasz'), accents)
  sms.receive('+46701740620', accents)
  stage.sandbox.control.addFault({ kind: 'append', text: accents })
  const watches: (() => Promise<number>)[] = []
  const errors: Error[] = []
  async function arrive(mailbox: string, agent?: AgentSignIn): Promise<Page> {
    const page = await stage.visitor()
    page.on('pageerror', (error) => errors.push(error))
    watches.push(await watchTasks(page))
    await signIn(page, { accounts: [stage.account(mailbox)] }, 0, agent)
    return page
  }

  const page = await arrive('nora')
  await openEach(page, {
    '/voice/call-history/all': '.call-history-row',
    '/voice/voicemails/new': '.voicemail-row',
    '/voice/parked-calls/all-calls': '.parked-calls li',
    '/voice/conferences': '.conference',
    '/contacts': 'td',
    '/contact/102': '.bubble',
    [`/sms/${sms.idOf('+46701740620')}`]: '.bubble',
    '/personalinfo': '.contact-info',
    '/meeting/list': '.meeting-list .list-row',
  })
  await press(page, 'Previous')
  await meetingRows(page, 'Sensor calibration').first().click()
  await press(page, 'Chat history')
  await untilShown(page, '.chat-records article')
  const meeting = meetings.schedule({ host: stage.account('tomasz').email, is_public: 1 })
  meetings.start(meeting)
  const [somebody] = meetings.people(meeting, 1)
  await joinMeeting(page, meeting.number)
  await untilShown(page, '.participant-tile')
  await press(page, 'Chat')
  somebody?.write(accents)
  await untilShown(page, '.meeting-chat .text')

  const supervisor = await arrive('samuel', { edition: 'Supervisor', number: '2002', pin: '4712' })
  await openEach(supervisor, { '/messaging': '.tickets-list-item', '/email': '.tickets-list-item' })
  for (const tab of ['Agents', 'Closed conversations']) {
    await openDashboard(supervisor, tab)
    await untilShown(supervisor, '.table-row')
  }
  const pauses = await Promise.all(watches.map((longest) => longest()))
  expect(Math.max(...pauses)).toBeLessThan(LONGEST_TASK_MS)
  expect(errors).toEqual([])
})
