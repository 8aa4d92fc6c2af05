// The stack of calls: in the browser edition, and in its own window.
import { leaveVoiceScreen, Phone } from '#e2e/calls/phone.ts'
import { ready } from '#e2e/calls/screen.ts'
import type { Screens } from '#e2e/screens.ts'

export default {
  async 'call-stack'(stage) {
    const { calls } = stage.sandbox.control
    const nora = await Phone.signIn(stage, 'nora')
    for (const [from, name] of [
      ['102', 'Tomasz'],
      ['103', 'Amara'],
    ] as const) {
      calls.ring(nora.email, { from })
      await nora.card(name).locator('.answer').click()
      await nora.card(name).and(nora.page.locator('.oncall')).waitFor()
    }
    await nora.card('Amara').locator('[data-icon=mic]').click()
    calls.ring(nora.email, { from: 'stranger' })
    await nora.page.locator('.call-card.ringing').waitFor()
    return nora.page
  },
  async 'call-stack-window'(stage) {
    const { calls } = stage.sandbox.control
    const nora = await stage.desktop('nora')
    await ready(nora.page)
    await leaveVoiceScreen(nora.page)
    calls.occupy(nora.email)
    calls.ring(nora.email, { from: 'anonymous' })
    const page = await nora.window('callStack')
    await page.locator('.call-card').nth(1).waitFor()
    return page
  },
} satisfies Screens
