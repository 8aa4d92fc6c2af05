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

const inCall: Screen = async (stage) => {
  const { page } = await stage.client('nora')
  await call(page, '102')
  return page
}

const transferring: Screen = async (stage) => {
  const page = await inCall(stage)
  await command(page, 'Transfer').click()
  await drawer(page).getByRole('textbox', { name: 'Type a phone number' }).waitFor()
  return page
}

export default {
  async 'dial-pad'(stage) {
    const { page } = await stage.client('nora')
    await ready(page)
    await page.locator('.top-bar').getByRole('button', { name: 'Dial pad' }).click()
    await page.getByRole('dialog').locator(numberField(page)).fill('+46 31 390 06')
    await page.getByRole('dialog').getByRole('button', { name: 'Caller ID' }).click()
    return page
  },
  async 'dial-pad-caller-id'(stage) {
    const { page } = await stage.client('nora')
    await page.getByRole('button', { name: 'Caller ID:' }).click()
    await choose(page, 'Sales')
    await page.getByRole('dialog').waitFor()
    return page
  },
  async 'dial-pad-codes'(stage) {
    const { page } = await stage.client('nora')
    await button(page, 'Access codes').click()
    await choose(page, 'Follow me')
    return page
  },
  async 'dial-pad-emergency'(stage) {
    stage.sandbox.control.configure({ fields: { country_code: 'US' } })
    const { page } = await stage.client('nora')
    // The dialog that is closed here asks for the emergency location.
    await page.getByRole('dialog').waitFor()
    await page.keyboard.press('Escape')
    await numberField(page).fill('911')
    await page.locator('.emergency-snippet').waitFor()
    return page
  },
  async 'call-ringing'(stage) {
    const { page, email } = await stage.client('nora')
    await ready(page)
    stage.sandbox.control.calls.ring(email, { from: 'anonymous' })
    await command(page, 'Answer').waitFor()
    return page
  },
  async 'call-muted'(stage) {
    const page = await inCall(stage)
    await command(page, 'Mute').click()
    await button(page, 'Record').click()
    await button(page, 'Volume').click()
    return page
  },
  async 'call-keypad'(stage) {
    const page = await inCall(stage)
    await command(page, 'Keypad').click()
    await page.locator('#dtmfInput').pressSequentially('4711#')
    return page
  },
  async 'call-park'(stage) {
    const page = await inCall(stage)
    await command(page, 'Park').click()
    await page.getByRole('menu').waitFor()
    return page
  },
  'call-transfer': transferring,
  async 'call-attended'(stage) {
    const page = await transferring(stage)
    await page.keyboard.type('103\n')
    await button(page, 'Attended transfer').click()
    await drawer(page).getByText('On a call').waitFor()
    return page
  },
  async 'call-add'(stage) {
    const page = await inCall(stage)
    await command(page, 'Add').click()
    await page.locator('#add-user-input').pressSequentially('103\n5550142\n20')
    return page
  },
  async 'call-conference'(stage) {
    const { page, email } = await stage.client('nora')
    await ready(page)
    stage.sandbox.control.calls.confer(email)
    await page.locator('.participant').nth(3).waitFor({ state: 'attached' })
    return page
  },
  'call-queue': async (stage) => (await agentInQueueCall(stage)).page,
  async 'call-wrap-up'(stage) {
    const { page, caller } = await agentInQueueCall(stage)
    caller.hangUp()
    await button(page, 'Call back').click()
    return page
  },
} satisfies Screens
