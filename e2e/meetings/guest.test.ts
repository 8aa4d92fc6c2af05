// The way of somebody without an account into a meeting and out of it, in the running program.
import type { BrowserContext } from 'playwright-core'
import { expect } from 'vitest'
import { press } from '#e2e/chat/steps.ts'
import { test } from '#e2e/journey.ts'
import { joinMeeting } from '#e2e/meetings/steps.ts'

/** The browser asks, and nobody answers until `allow()` is called in the page. */
const askForDevices = (context: BrowserContext) =>
  context.addInitScript(() => {
    const { mediaDevices } = navigator
    const getUserMedia = mediaDevices.getUserMedia.bind(mediaDevices)
    const answer = Promise.withResolvers<undefined>()
    Object.assign(globalThis, { allow: () => answer.resolve(undefined) })
    mediaDevices.getUserMedia = (wanted) => answer.promise.then(() => getUserMedia(wanted))
  })

test('a guest fills in the form while the browser still asks, waits, and is let in once; Back leads into no dead meeting', async ({
  stage,
}) => {
  const { meetings } = stage.sandbox.control
  const meeting = meetings.schedule({
    host: stage.account('nora').email,
    name: 'Acceptance of pier 3',
    is_public: 1,
  })
  const page = await stage.guest(meeting.number, 'Oliver Whitcombe', { prepare: askForDevices })
  await page.evaluate('allow()')
  await page.getByRole('combobox', { name: 'Microphone' }).and(page.locator(':enabled')).waitFor()
  expect(await page.getByLabel('Name').inputValue()).toBe('Oliver Whitcombe')
  await press(page, 'Camera')
  await page.locator('video').waitFor()
  await press(page, 'Join')
  await page.getByRole('heading', { name: 'Acceptance of pier 3' }).waitFor()
  await page.reload()
  await page.evaluate('allow()')

  meetings.start(meeting)
  await press(page, 'Chat')
  expect([...meetings.attendees(meeting).values()].filter(({ person }) => !person)).toHaveLength(1)
  await page.locator('video').first().waitFor()

  await page.goBack()
  const question = page.getByRole('dialog', { name: 'Leave the meeting' })
  await press(question, 'Cancel')
  await press(page, 'Chat')
  await page.goBack()
  await press(question, 'Leave')
  await page.getByText('You have left the meeting Acceptance of pier 3').waitFor()
  await page.goBack()
  expect(await page.getByLabel('Meeting number').inputValue()).toBe(meeting.number)
})

test('the organizer names a co-organizer, mutes one and then all, removes a guest, and repeats a refused invitation', async ({
  stage,
}) => {
  const { control } = stage.sandbox
  const meeting = control.meetings.schedule({ host: stage.account('nora').email, is_public: 1 })
  control.meetings.start(meeting)
  const [{ page }, guest] = await Promise.all([
    stage.client('nora'),
    stage.guest(meeting.number, 'Oliver Whitcombe'),
  ])
  await press(guest, 'Join')
  await joinMeeting(page, meeting.number)
  await press(page, 'Participants')
  const people = control.meetings.people(meeting, 2)
  const first = people[0]!
  const person = (name: string) => page.locator('.participant-item', { hasText: name })
  async function choose(name: string, entry: string) {
    await person(name).click({ button: 'right' })
    await page.getByRole('menuitem', { name: entry, exact: true }).click()
  }
  const isMuted = () => people.map(({ uuid }) => control.meetings.attendees(meeting).get(uuid)?.audio.mute)

  await choose(first.name, 'Make co-organizer')
  await person(first.name).getByText('Co-organizer').waitFor()
  await choose(first.name, 'Mute')
  await expect.poll(isMuted).toEqual([true, false])
  await press(page, 'Mute all')
  await press(page.getByRole('dialog'), 'Mute all')
  await expect.poll(isMuted).toEqual([true, true])

  await choose('Oliver Whitcombe', 'Remove from meeting')
  await press(page.getByRole('dialog'), 'Remove from meeting')
  await person('Oliver Whitcombe').waitFor({ state: 'detached' })
  await press(guest, 'Back to joining')

  await press(page, 'Invite')
  await page.getByRole('searchbox', { name: 'Search contacts' }).fill('Gül')
  await page.getByRole('checkbox', { name: 'Gülşah Öztürk' }).click()
  control.refuseOnce('addParticipantMulti')
  await press(page, 'Invite')
  await page.getByText('The participants could not be added.').waitFor()
  await press(page, 'Invite')
  await expect.poll(() => page.getByRole('button', { name: 'Invite', exact: true }).isDisabled()).toBe(true)
  await press(page, 'Cancel')
  await person('Gülşah Öztürk').getByText('Not present, Invitation sent').waitFor()
})
