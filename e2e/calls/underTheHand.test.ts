// What a press or a key does that was on its way when the calls changed by themselves.
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { soon } from '#e2e/calls/listening.ts'
import { aimAt, button, command, drawer, numberField, ready } from '#e2e/calls/screen.ts'
import { test } from '#e2e/journey.ts'
import { CallState } from '#ui/session/calls.wire.ts'

const row = (page: Page, name: string) => page.locator('.active-call', { hasText: name })

test('a press that was meant for one call does nothing to another', async ({ stage }) => {
  const { calls } = stage.sandbox.control
  const { page, email, errors } = await stage.client('nora')
  const states = () => calls.of(email).map(({ state }) => state)
  const { CONNECTED, RINGING } = CallState
  await ready(page)
  calls.ring(email, { from: '103' })
  await command(page, 'Answer').click()
  await command(page, 'Hold').waitFor()

  for (const name of ['Hold', 'Transfer']) {
    const press = await aimAt(command(page, name), 'Control+Alt+H')
    const caller = calls.ring(email, { from: '102' })
    await command(page, 'Answer').waitFor()
    await press()
    expect(states()).toEqual([CONNECTED, RINGING])
    caller.hangUp()
    await command(page, 'Hold').waitFor()
  }

  // Nobody who rings closes a form.
  const transfer = command(page, 'Transfer')
  await transfer.press('Enter')
  const caller = calls.ring(email, { from: '102' })
  await row(page, 'Tomasz').waitFor()
  expect(await transfer.getAttribute('aria-pressed')).toBe('true')
  caller.hangUp()
  await row(page, 'Tomasz').waitFor({ state: 'detached' })
  await transfer.press('Enter')

  for (const place of [page.locator('#in-call-commands'), row(page, 'Tomasz')]) {
    const other = calls.ring(email, { from: '102' })
    await row(page, 'Tomasz').waitFor()
    // Answered by its key, a caller needn't wait until the hand is safe.
    await page.keyboard.press('Control+Alt+A')
    await command(page, 'Hold').waitFor()
    await row(page, 'Tomasz').hover()
    const press = await aimAt(button(place, 'Hang up'), 'Control+Alt+H')
    other.hangUp()
    await row(page, 'Tomasz').waitFor({ state: 'detached' })
    await press()
    // The call that was on hold is there, and obeys again after a moment.
    await soon(async () => {
      const resume = command(page, 'Resume')
      if (await resume.isVisible()) await resume.click()
      return calls.of(email).map(({ isHolding }) => isHolding)
    }).toEqual([false])
  }
  expect(errors).toEqual([])
})

test('who is transferred in the middle of a sentence writes nothing to the next colleague', async ({
  stage,
}) => {
  const [nora, tomasz] = await stage.clients('nora', 'tomasz')
  await Promise.all([ready(nora.page), ready(tomasz.page)])
  await numberField(nora.page).fill('102')
  await numberField(nora.page).press('Enter')
  await command(tomasz.page, 'Answer').click()
  await command(nora.page, 'Hold').waitFor()
  const field = drawer(nora.page).getByRole('textbox', { name: 'Type a message' })
  await field.click()
  await nora.page.keyboard.type('The safe opens with ')

  await command(tomasz.page, 'Transfer').click()
  await tomasz.page.locator('.directory-list-item', { hasText: 'Amara' }).click()
  await button(tomasz.page, 'Blind transfer').click()
  await drawer(nora.page).getByText('Chat with Amara Okonkwo').waitFor()
  await nora.page.keyboard.type('4711\n')
  expect(await field.inputValue()).toBe('')
  expect(await drawer(nora.page).getByText('4711').count()).toBe(0)
  expect([...nora.errors, ...tomasz.errors]).toEqual([])
})
