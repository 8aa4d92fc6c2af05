// Calls between real clients with real audio, what goes wrong on the way, and what a call leaves behind.
import { expect } from 'vitest'
import { violations } from '#e2e/axe.ts'
import { leaveVoiceScreen, NOTHING_LEFT, Phone } from '#e2e/calls/phone.ts'
import { test } from '#e2e/journey.ts'
import { troubledNumbers } from '#sandbox/company/outsiders.ts'

const soon = <Value>(look: () => Value) => expect.poll(look, { timeout: 15_000 })
const hear = (...phones: Phone[]) => Promise.all(phones.map((phone) => soon(() => phone.hears()).toBe(true)))
const hearNothing = (...phones: Phone[]) =>
  Promise.all(phones.map((phone) => soon(() => phone.hears()).toBe(false)))

async function areAtRest(...phones: Phone[]): Promise<void> {
  for (const phone of phones) {
    await soon(() => phone.card().count()).toBe(0)
    await soon(() => phone.leftovers()).toEqual(NOTHING_LEFT)
    expect(phone.errors).toEqual([])
  }
}

async function connect(caller: Phone, extension: string, callee: Phone): Promise<void> {
  await caller.dial(extension)
  await callee.press('Answer')
  await hear(caller, callee)
}

test('two people speak, mute, hold at once, press keys and take a second call', async ({ stage }) => {
  const { calls } = stage.sandbox.control
  const [nora, tomasz] = await Promise.all([Phone.signIn(stage, 'nora'), Phone.signIn(stage, 'tomasz')])
  await nora.dial('102')
  await soon(async () => (await nora.leftovers()).sounds).toContain('dialtone')
  await soon(async () => (await tomasz.leftovers()).sounds).toEqual(['ringtone'])
  await tomasz.press('Answer', 'Nora Lindqvist')
  await hear(nora, tomasz)
  expect(await violations(nora.page, '.call-stack')).toEqual([])

  await nora.press('Mute microphone')
  await Promise.all([hearNothing(tomasz), hear(nora)])
  await nora.press('Unmute microphone')

  await Promise.all([nora.press('Hold'), tomasz.press('Hold')])
  await soon(() => [nora, tomasz].map(({ email }) => calls.of(email)[0]?.isHolding)).toEqual([true, true])
  await soon(() => calls.microphoneLevel(nora.email)).toBeLessThan(0.001)
  await Promise.all([nora.press('Resume'), tomasz.press('Resume')])
  await hear(nora, tomasz)

  await nora.page.evaluate(() => {
    for (const key of ['4', '#']) probe.softphone.dtmfSIP(probe.state.callmanager.callSessions[0], key)
  })
  await soon(() => calls.of(nora.email)[0]?.keys).toBe('4#')

  calls.ring(nora.email, { from: 'colleague' })
  await nora.press('Answer', 'Priya')
  await nora.card('Tomasz').getByText('On hold').waitFor()
  await Promise.all([hear(nora), hearNothing(tomasz)])
  await nora.press('Hang up', 'Priya')
  await nora.press('Resume')
  await hear(nora, tomasz)
  await tomasz.press('Hang up')
  await areAtRest(nora, tomasz)
  expect([await nora.failures(), await tomasz.failures()]).toEqual([[], []])
}, 90_000)

test('a call is handed on, blind and attended, parked and picked up, and becomes a conference', async ({
  stage,
}) => {
  const { calls } = stage.sandbox.control
  const [nora, tomasz, amara] = await Promise.all([
    Phone.signIn(stage, 'nora'),
    Phone.signIn(stage, 'tomasz'),
    Phone.signIn(stage, 'amara'),
  ])
  const uidOf = ({ email }: Phone) => calls.of(email)[0]?.uid
  await connect(nora, '102', tomasz)

  await tomasz.command('transfer-blind', uidOf(tomasz), '103')
  await amara.press('Answer')
  await nora.card('Amara').waitFor()
  await hear(nora, amara)
  await areAtRest(tomasz)

  await amara.command('transfer-attended', uidOf(amara), '102')
  await amara.page.evaluate(() => {
    const [session = {}] = probe.state.callmanager.callSessions
    Object.assign(session, { supervisedTransfer: true, supervisedTransferTarget: '102' })
  })
  expect(await amara.card('Tomasz').getByRole('button', { name: 'Complete transfer' }).isDisabled()).toBe(
    true,
  )
  await tomasz.press('Answer')
  await Promise.all([hear(amara, tomasz), hearNothing(nora)])
  await amara.press('Complete transfer')
  await nora.card('Tomasz').waitFor()
  await hear(nora, tomasz)
  await areAtRest(amara)

  await tomasz.command('call-park-default-lot', { callId: uidOf(tomasz) })
  await areAtRest(tomasz)
  const slot = await amara.page.waitForFunction(() => probe.state.callmanager.parkedCalls.at(-1)?.slot)
  await amara.dial(String(await slot.jsonValue()))
  await hear(nora, amara)

  await nora.command('add-into-call', uidOf(nora), ['102'])
  await tomasz.press('Answer')
  await tomasz.card('Instant conference').waitFor()
  // Only the newcomer speaks: both others hear him, and he doesn't hear himself.
  for (const listener of [nora, amara]) await listener.press('Mute microphone')
  await Promise.all([hear(nora, amara), hearNothing(tomasz)])
  for (const { email } of [nora, amara, tomasz]) calls.hangUp(email)
  await areAtRest(nora, tomasz, amara)
}, 120_000)

test('each failure says why, once; cancelling and declining say nothing; the next call works', async ({
  stage,
}) => {
  const { control } = stage.sandbox
  const nora = await Phone.signIn(stage, 'nora')
  await nora.dial('5550408')
  await soon(async () => (await nora.leftovers()).sounds).toContain('dialtone')
  await nora.press('Hang up')
  await areAtRest(nora)
  await nora.dial('5550603')
  await soon(() => control.calls.lastDialled(nora.email)?.number).toBe('5550603')
  await areAtRest(nora)
  control.calls.ring(nora.email)
  await nora.press('Reject')
  await areAtRest(nora)
  expect(await nora.failures()).toEqual([])

  const failures: string[] = []
  async function fails(number: string, reason: string) {
    await nora.dial(number)
    failures.push(expect.stringMatching(new RegExp(`^Call failed!\n.*${reason}`)) as string)
    await soon(async () => (await nora.failures()).reverse()).toEqual(failures)
    await areAtRest(nora)
  }
  await fails(troubledNumbers.busy, 'unavailable')
  await nora.page.evaluate(() => (probe.isMicrophoneRefused = true))
  await fails('300', 'microphone')
  await nora.page.evaluate(() => (probe.isMicrophoneRefused = false))
  const lift = control.addFault({ kind: 'refuse' })
  control.calls.cutSoftphones(nora.email)
  await nora.registered(false)
  await fails('300', 'not connected')
  lift()
  await nora.registered()
  await nora.dial('300')
  await hear(nora)
}, 90_000)

test('a cut link closes the microphone and ends the softphone call; the desk phone goes on', async ({
  stage,
}) => {
  const { control } = stage.sandbox
  const nora = await Phone.signIn(stage, 'nora')
  const desk = control.calls.occupy(nora.email, 'colleague')
  await nora.dial('300')
  await hear(nora)

  const lift = control.addFault({ kind: 'refuse' })
  control.calls.cutSoftphones(nora.email)
  control.disconnect(nora.email)
  await expect.poll(() => nora.leftovers(), { timeout: 1000 }).toMatchObject({ microphones: 0 })
  expect(control.calls.of(nora.email)).toHaveLength(2)
  lift()
  await soon(() => control.calls.of(nora.email).map(({ uid }) => uid)).toEqual([desk.uid])
  await soon(() => nora.card().allInnerTexts()).toEqual([expect.stringContaining('Priya')])
  await nora.registered()
  await nora.dial('300')
  await hear(nora)
}, 60_000)

test('911 goes out bare with its location, and the log holds neither keys nor digests', async ({ stage }) => {
  const { calls } = stage.sandbox.control
  const nora = await Phone.signIn(stage, 'nora', { storage: { 'log-verbose': 'true' } })
  await nora.page.evaluate(() => {
    Object.assign(probe.state, { callerIDPrefix: '0012025550101', callbackNumber: '0012025550199' })
    Object.assign(probe.state.preferences.phone, {
      selectedEmergencyAddressId: 1,
      emergencyAddressFloorAndRoomOverrides: new Map([[1, { floor: '3', room: '12' }]]),
    })
  })
  stage.sandbox.control.configure({ fields: { country_code: 'US' } })
  await nora.page.waitForFunction(() => probe.state.corvaneConfig.some(({ value }) => value === 'US'))
  await nora.dial('911')
  await hear(nora)
  expect(calls.lastDialled(nora.email)).toEqual({
    number: '911',
    isSoftphone: true,
    location: { addressId: '1', floor: '3', room: '12' },
  })
  await nora.page.evaluate(() => probe.softphone.dtmfSIP(probe.state.callmanager.callSessions[0], '7'))
  await soon(() => calls.of(nora.email)[0]?.keys).toBe('7')
  const log = await nora.page.evaluate(() => probe.log())
  expect(log).toMatch(/Authorization: \*\*hidden.*Signal= \*\*hidden/s)
  expect(log).not.toMatch(/Signal=7|response=/)
}, 60_000)

test("a stranger's call opens the pop-up, a colleague's doesn't", async ({ stage }) => {
  const { calls } = stage.sandbox.control
  const nora = await Phone.signIn(stage, 'nora')
  const url = `${new URL(nora.page.url()).origin}/logo.svg?from=%callerid%`
  await nora.page.evaluate(
    (address) =>
      Object.assign(probe.state.preferences.modules.callPopup.callStarted, {
        url: address,
        enabledForInbound: true,
      }),
    url,
  )
  const opened = nora.page.context().waitForEvent('page')
  calls.ring(nora.email, { from: 'colleague' })
  calls.ring(nora.email, { from: { number: '0015550177', name: '' } })
  const popup = await opened
  await popup.waitForURL(/from=0015550177$/)
  expect(await popup.evaluate(() => window.opener as unknown)).toBeNull()
  expect(nora.page.context().pages()).toHaveLength(2)
})

test('the cards of the floating window act on the calls of the desktop program', async ({ stage }) => {
  const { calls } = stage.sandbox.control
  const nora = await stage.desktop('nora')
  await soon(() => calls.softphones(nora.email)).toHaveLength(1)
  await leaveVoiceScreen(nora.page)
  const stack = await nora.window('callStack')
  const press = (name: string) => stack.getByRole('button', { name, exact: true }).click()
  calls.ring(nora.email)
  await press('Answer')
  await soon(() => calls.microphoneLevel(nora.email)).toBeGreaterThan(0.01)
  await press('Hold')
  await soon(() => calls.of(nora.email)[0]?.isHolding).toBe(true)
  await press('Hang up')
  await soon(() => calls.of(nora.email)).toEqual([])
  await soon(() => stack.locator('.call-card').count()).toBe(0)
}, 60_000)
