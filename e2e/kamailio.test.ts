// The softphone speaks SIP as others do: it registers and calls through a server that isn't the sandbox.
import { expect } from 'vitest'
import { NOTHING_LEFT, Phone } from '#e2e/calls/phone.ts'
import { test } from '#e2e/journey.ts'
import { startKamailio } from '#e2e/kamailio/kamailio.ts'
import { hasKamailio } from '#scripts/systemPackages.ts'

const soon = <Value>(look: () => Value) => expect.poll(look, { timeout: 15_000 })

test.skipIf(!hasKamailio())(
  'two softphones register at Kamailio, speak and hang up',
  { timeout: 60_000 },
  async ({ stage }) => {
    const { calls } = stage.sandbox.control
    const toKamailio = await startKamailio(calls.secrets)
    const signIn = (mailbox: string) =>
      Phone.signIn(stage, mailbox, { prepare: (browser) => browser.routeWebSocket('**/wsrtc', toKamailio) })
    const phones = await Promise.all([signIn('nora'), signIn('priya')])
    const [nora] = phones
    expect(phones.flatMap(({ email }) => calls.softphones(email))).toEqual([])

    await nora.command('call-anyway', '202')
    await Promise.all(phones.map((phone) => soon(() => phone.hears()).toBe(true)))
    await nora.press('Hang up')
    for (const phone of phones) {
      await soon(() => phone.card().count()).toBe(0)
      await soon(() => phone.leftovers()).toEqual(NOTHING_LEFT)
      expect(phone.errors).toEqual([])
    }
  },
)
