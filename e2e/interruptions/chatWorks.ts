// What a person may be in the middle of beside the texts of a chat: groups, forwarded messages, files, voice messages, emoji.
import type { Locator, Page } from 'playwright-core'
import { chooseForMessage, openChatTab, press, sidebar } from '#e2e/chat/steps.ts'
import {
  attach as attachToMail,
  openMails,
  press as pressInMail,
  text as mailText,
} from '#e2e/contactCentre/mails.ts'
import { composer as answer, openMessagingTab, openTicket } from '#e2e/contactCentre/steps.ts'
import { Conversation, demoFile } from '#e2e/messages/conversation.ts'
import { openMeetings } from '#e2e/meetings/steps.ts'
import { composer as smsBox, openSmsTab, pane as smsPane } from '#e2e/sms/steps.ts'
import type { StoredMeeting } from '#sandbox/meetings/meetings.ts'
import { openVoiceTab } from '#e2e/calls/screen.ts'
import { sectionTab } from '#e2e/voice/steps.ts'
import { MeetingPath } from '#sandbox/meetings/paths.ts'
import type { Happening } from './events.ts'
import { GROUP, type Scene } from './scene.ts'
import type { Work } from './works.ts'

const openGroup = ({ page }: Scene) => Conversation.open(page, GROUP)
const people = (page: Page) => page.locator('.directory-sidebar').getByRole('searchbox')
const invited = (page: Page) => page.locator('.side-panel').getByRole('searchbox')
const meetingNumber = (page: Page) => page.getByLabel('Meeting number')
const added = (page: Page) => page.locator('.add-user-dialog').getByRole('combobox')
const forwarding = (page: Page) => page.getByRole('dialog').getByRole('searchbox')
const emoji = (page: Page) => page.locator('emoji-picker').getByRole('combobox')

async function makeGroup({ page }: Scene): Promise<void> {
  await openChatTab(page)
  await press(sidebar(page), 'Create group chat')
  await page.locator('.group-creation').waitFor()
}

async function addPeople(scene: Scene): Promise<void> {
  await openGroup(scene)
  await press(scene.page, 'Add participants')
  await people(scene.page).click()
}

async function forward(scene: Scene): Promise<void> {
  await openGroup(scene)
  await chooseForMessage(scene.page, 'Good morning.', 'Forward')
  await forwarding(scene.page).click()
}

async function invite({ page, meet }: Scene): Promise<void> {
  await meet()
  await press(page, 'Participants')
  await press(page, 'Invite')
  await invited(page).click()
}

async function pickIngrid(field: (page: Page) => Locator, { page }: Scene): Promise<void> {
  await field(page).fill('Ingrid')
  await field(page).press('Enter')
}

const shows = (selector: string, hasText?: string) => (page: Page) =>
  page.locator(selector, hasText ? { hasText } : {}).isVisible()

const plan = { name: 'plan.csv', mimeType: 'text/csv', buffer: Buffer.from('pier;28') }
const GUEST = 'Oliver Whitcombe'
const GUEST_EMAIL = 'oliver@guests.example'

function meetingOf({ control: { meetings } }: Scene): StoredMeeting {
  const meeting = meetings.stored.at(-1)
  if (!meeting) throw new Error('There is no meeting')
  return meeting
}

/** What happens to a guest, who has nothing but the meeting. */
const inMeeting: Record<string, Happening> = {
  nothing: { happen: () => undefined },
  'others come, write and go': {
    happen(scene) {
      const [other] = scene.control.meetings.people(meetingOf(scene), 1)
      other?.write('Good morning')
      other?.share(true)
      return () => other?.leave()
    },
  },
  'the meeting is renamed': {
    happen: (scene) => scene.control.meetings.change(meetingOf(scene), { name: 'Pier' }),
  },
  'the chat’s link is lost': {
    happen: ({ control: { meetings } }) => meetings.cut(GUEST_EMAIL, MeetingPath.XMPP),
  },
  'the link of the pictures is lost': {
    happen: ({ control: { meetings } }) => meetings.cut(GUEST_EMAIL, MeetingPath.ROOM),
  },
  'the link of the sound is lost': {
    happen: ({ control: { meetings } }) => meetings.cut(GUEST_EMAIL, MeetingPath.SIP),
  },
}

export const chatWorks: Record<string, Work> = {
  'a new group’s name': { open: makeGroup, field: (page) => page.getByLabel('Group name') },
  'a search for a new group’s people': {
    open: async (scene) => {
      await makeGroup(scene)
      await people(scene.page).click()
    },
    field: people,
    halves: ['Ama', 'ra'],
  },
  'a new group’s people': {
    open: async (scene) => {
      await makeGroup(scene)
      await pickIngrid(people, scene)
    },
    field: people,
    goesOn: shows('.group-creation', 'Ingrid'),
  },
  'a search for people to add to a group': { open: addPeople, field: people, halves: ['Ama', 'ra'] },
  'people to add to a group': {
    open: async (scene) => {
      await addPeople(scene)
      await pickIngrid(people, scene)
    },
    field: people,
    goesOn: shows('.group-participants', 'Ingrid'),
  },
  'a search for colleagues to invite to a meeting': { open: invite, field: invited, halves: ['Ama', 'ra'] },
  'an address to invite to a meeting': {
    async open(scene) {
      await invite(scene)
      await press(scene.page.locator('.side-panel'), 'E-mail')
      await invited(scene.page).click()
    },
    field: invited,
    halves: ['crew@barr', 'ier.example'],
  },
  'a meeting’s number': {
    async open({ page }) {
      await openMeetings(page, 'join')
      await meetingNumber(page).click()
    },
    field: meetingNumber,
    halves: ['8021', '4455'],
  },
  'a number to add to a conference': {
    async open({ page }) {
      await openVoiceTab(page)
      await sectionTab(page, 'Conferences').click()
      await added(page).click()
    },
    field: added,
    halves: ['0031', '205550'],
  },
  'a search for whom to forward to': { open: forward, field: forwarding, halves: ['Ama', 'ra'] },
  'whom to forward to': {
    open: async (scene) => {
      await forward(scene)
      await pickIngrid(forwarding, scene)
    },
    field: forwarding,
    goesOn: shows('.forward .chosen', 'Ingrid'),
  },
  'a file beside a text': {
    open: async (scene) => (await openGroup(scene)).paste('plan.txt'),
    field: (page) => new Conversation(page).input,
    goesOn: shows('.message-box', 'plan.txt'),
  },
  'a file on its way': {
    async open(scene) {
      scene.control.chat.slowFiles(1)
      await (await openGroup(scene)).pick({ 'plan.txt': Buffer.alloc(1000) }, 'text/plain')
    },
    field: (page) => new Conversation(page).input,
    goesOn: (page) => new Conversation(page).row('plan.txt').getByRole('progressbar').isVisible(),
  },
  'a file for a customer in the live chat': {
    async open({ page, chat }) {
      await openMessagingTab(page)
      await openTicket(page, chat, 'Helga')
      await page.locator('.composer input[type=file]').setInputFiles(plan)
    },
    field: answer,
    goesOn: shows('.composer', plan.name),
  },
  'a file in a mail': {
    async open({ page }) {
      await openMails(page, 'Order 7714')
      await pressInMail(page, 'Reply')
      await attachToMail(page, plan.name, 'pier;28')
    },
    field: mailText,
    goesOn: shows('.send-email', plan.name),
  },
  'a picture beside an SMS': {
    async open({ page }) {
      await openSmsTab(page)
      await smsPane(page).locator('.list-row .lead').first().click()
      await page
        .locator('.sms-conversation input[type=file]')
        .setInputFiles({ name: 'mast.jpg', mimeType: 'image/jpeg', buffer: demoFile('mast.jpg') })
    },
    field: smsBox,
    goesOn: (page) => page.locator('.sms-conversation .clipboard-wrapper li').isVisible(),
  },
  'a voice message': {
    open: async (scene) => press((await openGroup(scene)).box, 'Record a voice message'),
    field: (page) => new Conversation(page).box,
    goesOn: (page) => new Conversation(page).box.getByRole('button', { name: 'Stop recording' }).isVisible(),
  },
  'a search for an emoji': {
    async open(scene) {
      await (await openGroup(scene)).input.click()
      await scene.page.keyboard.press('Control+E')
      await emoji(scene.page).click()
    },
    field: emoji,
    halves: ['gri', 'nning'],
  },
  'a guest’s message in a meeting': {
    async open(scene) {
      const { control, stage, email } = scene
      const meeting = control.meetings.schedule({ host: email, is_public: 1 })
      control.meetings.start(meeting)
      scene.page = await stage.guest(meeting.number, GUEST)
      await press(scene.page, 'Join')
      await press(scene.page, 'Chat')
      await scene.page.getByPlaceholder('Type a message').click()
    },
    field: (page) => page.getByPlaceholder('Type a message'),
    happenings: inMeeting,
  },
}
