// A supervisor at the tables of the contact centre, while agents work.
import { expect } from 'vitest'
import { choose, confirm, ready } from '#e2e/calls/screen.ts'
import { soon } from '#e2e/calls/listening.ts'
import { openDashboard, row } from '#e2e/dashboards/steps.ts'
import { test } from '#e2e/journey.ts'

const actions = { name: 'Select action' }

test('a call stays with the agent who answered while the supervisor hesitated, and can be listened to', async ({
  stage,
}) => {
  const { page, email, errors } = await stage.agent('samuel', 'Supervisor')
  const { centre, calls } = stage.sandbox.control
  await ready(page)
  const caller = centre.call('501')
  await openDashboard(page, 'Active conversations')
  const letIn = centre.refuse()
  centre.disconnect(email)
  const away = page.getByText('Contact centre not connected').and(page.locator(':visible'))
  await away.waitFor()
  letIn()
  await away.waitFor({ state: 'detached' })
  const call = row(page, 'Support')
  await call.getByText('Waiting').waitFor()

  await call.getByRole('button', actions).click()
  await choose(page, 'Take call')
  // Agnieszka's phone rings, and she answers.
  centre.agent('2001').login()
  await page.getByText('assigned to Agnieszka').waitFor()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await call.getByRole('button', actions).click()
  await choose(page, 'Monitor call')
  await confirm(page, 'Yes')
  await soon(() => calls.of(email).map(({ connectedNum }) => connectedNum)).toEqual(['*199305'])
  expect(calls.of('agnieszka@larkfield.test')).toMatchObject([{ connectedNum: '0014155550132' }])
  expect(await calls.microphoneLevel(email)).toBeLessThan(0.01)

  await call.getByRole('button', actions).click()
  caller.hangUp()
  await soon(() => calls.of(email)).toEqual([])
  await call.waitFor({ state: 'hidden' })
  // The menu that was open has closed with its call. The rows below have moved up, and take no press for a moment.
  await soon(async () => {
    await row(page, 'Queued').getByRole('button', actions).click()
    return page.getByRole('menu').isVisible()
  }).toBe(true)
  await choose(page, 'Go to conversation')
  await page.waitForURL(/messaging\?ticketId=/)
  expect(errors).toEqual([])
})
