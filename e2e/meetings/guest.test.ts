// The way of somebody without an account into a meeting and out of it, in the running program.
import type { BrowserContext } from 'playwright-core'
import { expect } from 'vitest'
import { press } from '#e2e/chat/steps.ts'
import { test } from '#e2e/journey.ts'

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
