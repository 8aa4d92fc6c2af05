// The dial pad's dialog and the screens of a call.
import {
  agentInQueueCall,
  button,
  call,
  choose,
  command,
  drawer,
  numberField,
  ready,
} from '#e2e/calls/screen.ts'
import type { Screen, Screens } from '#e2e/screens.ts'

const inCall: Screen = async (stage, look) => {
  const { page } = await stage.client('nora', look)
  await call(page, '102')
  return page
}

const transferring: Screen = async (stage, look) => {
  const page = await inCall(stage, look)
  await command(page, 'Transfer').click()
  await drawer(page).getByRole('textbox', { name: 'Type a phone number' }).waitFor()
  return page
}

export default {
  async 'dial-pad'(stage, look) {
    const { page } = await stage.client('nora', look)
    await ready(page)
    await page.locator('.top-bar').getByRole('button', { name: 'Dial pad' }).click()
    await page.getByRole('dialog').locator(numberField(page)).fill('+46 31 390 06')
    await page.getByRole('dialog').getByRole('button', { name: 'Caller ID' }).click()
    return page
  },
  async 'dial-pad-caller-id'(stage, look) {
    const { page } = await stage.client('nora', look)
    await page.getByRole('button', { name: 'Caller ID:' }).click()
    await choose(page, 'Sales')
    await page.getByRole('dialog').waitFor()
    return page
  },
  async 'dial-pad-codes'(stage, look) {
    const { page } = await stage.client('nora', look)
    await button(page, 'Access codes').click()
    await choose(page, 'Follow me')
    return page
  },
  async 'dial-pad-emergency'(stage, look) {
    stage.sandbox.control.configure({ fields: { country_code: 'US' } })
    const { page } = await stage.client('nora', look)
    // The question for the emergency location.
    await page.getByRole('dialog').waitFor()
    await page.keyboard.press('Escape')
    await numberField(page).fill('911')
    await page.locator('.emergency-snippet').waitFor()
    return page
  },
  async 'call-ringing'(stage, look) {
    const { page, email } = await stage.client('nora', look)
    await ready(page)
    stage.sandbox.control.calls.ring(email, { from: 'anonymous' })
    await command(page, 'Answer').waitFor()
    return page
  },
  async 'call-muted'(stage, look) {
    const page = await inCall(stage, look)
    await command(page, 'Mute').click()
    await button(page, 'Record').click()
    await button(page, 'Volume').click()
    return page
  },
  async 'call-keypad'(stage, look) {
    const page = await inCall(stage, look)
    await command(page, 'Keypad').click()
    await page.locator('#dtmfInput').pressSequentially('4711#')
    return page
  },
  async 'call-park'(stage, look) {
    const page = await inCall(stage, look)
    await command(page, 'Park').click()
    await page.getByRole('menu').waitFor()
    return page
  },
  'call-transfer': transferring,
  async 'call-attended'(stage, look) {
    const page = await transferring(stage, look)
    await page.keyboard.type('103\n')
    await button(page, 'Attended transfer').click()
    await drawer(page).getByText('On call').waitFor()
    return page
  },
  async 'call-add'(stage, look) {
    const page = await inCall(stage, look)
    await command(page, 'Add').click()
    await page.locator('#add-user-input').pressSequentially('103\n5550142\n20')
    return page
  },
  async 'call-conference'(stage, look) {
    const { page, email } = await stage.client('nora', look)
    await ready(page)
    stage.sandbox.control.calls.confer(email)
    await page.locator('.participant').nth(3).waitFor({ state: 'attached' })
    return page
  },
  'call-queue': async (stage, look) => (await agentInQueueCall(stage, look)).page,
  async 'call-wrap-up'(stage, look) {
    const { page, caller } = await agentInQueueCall(stage, look)
    caller.hangUp()
    await button(page, 'Call back').click()
    return page
  },
} satisfies Screens
