// The softphone speaks SIP as others do: it registers and calls through a server that isn't the sandbox.
import { expect } from 'vitest'
import { areAtRest, hear } from '#e2e/calls/listening.ts'
import { Phone } from '#e2e/calls/phone.ts'
import { test } from '#e2e/journey.ts'
import { startKamailio } from '#e2e/kamailio/kamailio.ts'
import { hasKamailio } from '#scripts/systemPackages.ts'

test.skipIf(!hasKamailio())('two softphones register at Kamailio, speak and hang up', async ({ stage }) => {
  const { calls } = stage.sandbox.control
  const toKamailio = await startKamailio(calls.secrets)
  const signIn = (mailbox: string) =>
    Phone.signIn(stage, mailbox, { prepare: (browser) => browser.routeWebSocket('**/wsrtc', toKamailio) })
  const phones = await Promise.all([signIn('nora'), signIn('priya')])
  const [nora, priya] = phones
  expect(phones.flatMap(({ email }) => calls.softphones(email))).toEqual([])

  await nora.command('call-anyway', '202')
  await priya.page.waitForFunction(() => probe.answer())
  await hear(...phones)
  await nora.press('Hang up')
  await areAtRest(...phones)
})
