// The sections of the voice screen, and the screen with two calls.
import type { Screens } from '#e2e/screens.ts'

export default {
  async 'voice-history'(stage) {
    const { page } = await stage.client('nora')
    await page
      .locator('.call-history-row')
      .nth(1)
      .click({ position: { x: 4, y: 4 } })
    await page.locator('.contact-card .profile').waitFor()
    return page
  },
  async 'voice-voicemail'(stage) {
    const { page } = await stage.client('nora')
    await page.locator('.section-tab').nth(1).click()
    await page.locator('.voicemail-row .caller').nth(2).dblclick()
    await page.locator('.waveform[aria-busy="false"]').click()
    return page
  },
  async 'voice-parked'(stage) {
    const { page } = await stage.client('nora')
    await page.locator('.section-tab').nth(2).click()
    await page.locator('.parked-calls li').first().hover()
    return page
  },
  async 'voice-take-parked'(stage) {
    const { page } = await stage.client('nora')
    await page.locator('.section-tab').nth(2).click()
    await page.locator('.parked-calls .call-button').first().click()
    await page.getByRole('dialog').waitFor()
    return page
  },
  async 'voice-conferences'(stage) {
    const { page } = await stage.client('nora')
    await page.locator('.section-tab').nth(3).click()
    await page.locator('.conference:has(.occupied)').click()
    return page
  },
  async 'voice-new-conference'(stage) {
    const { page } = await stage.client('nora')
    await page.locator('.section-tab').nth(3).click()
    await page.getByRole('button', { name: 'New instant conference' }).click()
    for (const name of ['Amara Okonkwo', 'Priya Raghunathan'])
      await page.getByRole('checkbox', { name }).click()
    return page
  },
  async 'voice-calls'(stage) {
    const { page, email } = await stage.client('nora')
    await page.locator('.call-history-row').first().waitFor()
    stage.sandbox.control.calls.occupy(email)
    stage.sandbox.control.calls.ring(email, { from: 'stranger', through: 'Orders' })
    await page.locator('.active-call').nth(1).waitFor()
    await page.locator('.active-call').first().hover()
    return page
  },
} satisfies Screens
