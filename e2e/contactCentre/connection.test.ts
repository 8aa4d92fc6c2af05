// Two agents side by side. A lost connection to the contact centre costs one of them nothing but the seconds without it.
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { test } from '#e2e/journey.ts'

const helga = { name: 'Helga Brandt', exact: true }
const own = (page: Page) => page.getByRole('region', { name: 'My chats' }).getByRole('button', helga)
const composer = (page: Page) => page.getByRole('textbox', { name: 'Type a message' })
const bubble = (page: Page, text: string) => page.getByRole('article').filter({ hasText: text })

test('of two agents one gets a conversation, a cut connection costs that one no word, and a mail waits to be opened', async ({
  stage,
}) => {
  const { centre } = stage.sandbox.control
  // There are no other conversations, since a row that takes the place of another one ignores presses for a moment.
  centre.startWith('nothing')
  const mail = centre.mail('Where is my order?', { customer: { id: 'jo@example.org', name: 'Jo' } })
  const agnieszka = centre.agent('2001')
  agnieszka.pick(mail)
  const agents = await Promise.all([stage.agent('agnieszka'), stage.agent('samuel', 'Supervisor')])
  for (const { page } of agents) await page.getByRole('button', { name: 'Messaging' }).click()
  const id = centre.write('Is anybody there?')
  const takes = agents.map(({ page }) =>
    page.getByRole('group', { name: 'Helga Brandt' }).getByRole('button', { name: 'Assign to me' }),
  )
  // Both buttons are found before the first click, since the agent who is later finds none.
  const buttons = await Promise.all(takes.map((take) => take.evaluateHandle((button: HTMLElement) => button)))
  await Promise.all(buttons.map((held) => held.evaluate((button) => button.click())))
  await Promise.all(takes.map((take) => take.waitFor({ state: 'detached' })))
  const [winner, other] = centre.conversation(id).assignee === 'Agent/2001' ? agents : agents.toReversed()
  if (!winner || !other) return
  const { page } = winner
  // A row that has just moved takes no press.
  await expect
    .poll(async () => {
      await own(page).click()
      return bubble(page, 'Is anybody there?').count()
    })
    .toBe(1)
  expect(await own(other.page).count()).toBe(0)
  const letIn = centre.refuse()
  centre.disconnect(winner.email)
  await composer(page).fill('Yes, I am')
  await composer(page).press('Enter')
  await bubble(page, 'Yes, I am').getByRole('button', { name: 'Try again' }).waitFor()
  await page.getByText('Contact centre not connected').waitFor()
  await composer(page).fill('Half a sent')
  centre.write('Hello?')
  letIn()

  await bubble(page, 'Hello?').waitFor()
  expect(await composer(page).inputValue()).toBe('Half a sent')
  await bubble(page, 'Yes, I am').getByRole('button', { name: 'Try again' }).click()
  await bubble(page, 'Yes, I am')
    .getByRole('img', { name: /Delivered|Seen/ })
    .waitFor()
  const sent = centre.conversation(id).messages.filter(({ from }) => from.startsWith('Agent/'))
  expect(sent.map(({ message }) => message)).toEqual(['Yes, I am'])

  // The mail was assigned to her, but she hasn't opened it until now.
  expect(agnieszka.unread(mail)).toBe(1)
  await agents[0].page.getByRole('button', { name: 'E-mail', exact: true }).click()
  await expect.poll(() => agnieszka.unread(mail)).toBe(0)
  expect(agents.flatMap(({ errors }) => errors)).toEqual([])
})
