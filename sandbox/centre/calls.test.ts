import { expect, onTestFinished, test, vi } from 'vitest'
import { Device } from '#ui/session/calls.wire.ts'
import { findPerson } from '#sandbox/control/callers.ts'
import { Pbx } from '#sandbox/pbx.ts'
import { partyOf } from '#sandbox/telephony/callees.ts'
import { dial } from '#sandbox/telephony/dialPlan.ts'
import { RINGING_MS } from '#sandbox/telephony/legs/simulatedPhone.ts'
import { offHook } from '#sandbox/telephony/offHook.ts'
import { transferBlind } from '#sandbox/telephony/transfers.ts'
import { CentreCalls } from './calls.ts'

function open() {
  const pbx = new Pbx([], () => undefined)
  onTestFinished(() => pbx.exchange.close())
  const calls = new CentreCalls(pbx.exchange)
  const steps: string[] = []
  for (const step of ['joined', 'answered', 'ended'] as const)
    calls.on(step, ({ group }) => steps.push(`${group} ${step}`))
  const callFrom = (number: string, to: string) => {
    const leg = offHook(pbx.exchange, { number, name: '' }, partyOf(findPerson(pbx, 'nora@larkfield.test')))
    dial(pbx.exchange, leg, to)
    return leg
  }
  return { pbx, calls, steps, callFrom }
}

test('a caller who is handed on to another group has a call in each; the phones that nobody took are known', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval', 'Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const { pbx, calls, steps, callFrom } = open()
  const caller = callFrom('0012025550143', '603')
  expect(calls.live).toMatchObject([{ group: '603', rang: new Set(['201', '202']) }])
  vi.advanceTimersByTime(RINGING_MS)
  expect(calls.all).toMatchObject([{ member: '201', caller: { number: '0012025550143' } }])
  vi.advanceTimersByTime(5000)
  transferBlind(pbx.exchange, caller, '602')
  caller.end()
  expect(steps).toEqual(['603 joined', '603 answered', '603 ended', '602 joined', '602 ended'])
  const [taken, abandoned] = calls.all
  expect(taken!.ended! - taken!.answered!).toBe(5000)
  expect(abandoned).toMatchObject({ rang: new Set(['101', '104', '106']) })
  expect(abandoned).not.toHaveProperty('answered')
  expect(calls.live).toEqual([])
})

test('the CRMs know a customer by one id, also when an agent sends them on to another', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  const { pbx, callFrom } = open()
  const { exchange } = pbx
  const [agnieszka, samuel] = pbx.centre.agents.all.map(({ person }) => person)
  const idsOf = (person = samuel) => exchange.legsOf(person!).map(({ record }) => record.crm_call_id)
  pbx.centre.agents.login(pbx.centre.agents.all[0]!)
  const caller = callFrom('0012025550143', '502')
  const [id] = idsOf(agnieszka)
  expect(id).toEqual(expect.any(String))
  transferBlind(exchange, caller, samuel!.extension)
  expect(idsOf()).toEqual([id])

  for (const leg of exchange.legs.values()) leg.end()
  const own = offHook(exchange, agnieszka!, { number: '0013125550178', name: '' })
  dial(exchange, own, '0013125550178')
  vi.advanceTimersByTime(RINGING_MS)
  const called = idsOf(agnieszka)
  transferBlind(exchange, own.opposite!, samuel!.extension)
  expect(idsOf()).toEqual(called)
})

test('an agent is rung on the phone on which they work, for a queue and by their own number', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval', 'Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const { pbx, calls, callFrom } = open()
  const [agent] = pbx.centre.agents.all
  // There is no softphone, and the desk phone is not to ring.
  pbx.centre.agents.login(agent!, '201', Device.DEVICE_SOFTPHONE)
  callFrom('0012025550143', '502')
  vi.advanceTimersByTime(60_000)
  expect(calls.live).toMatchObject([{ rang: new Set() }])
  pbx.centre.agents.login(agent!, '201', Device.DEVICE_DESKPHONE)
  vi.advanceTimersByTime(15_000 + RINGING_MS)
  expect(calls.live).toMatchObject([{ rang: new Set(['201']), member: '201', agent: 'Agent/2001' }])

  for (const leg of pbx.exchange.legs.values()) leg.end()
  callFrom('0012025550143', '2001')
  const ringing = [...pbx.exchange.legs.values()].filter(({ person }) => person)
  expect(ringing.map(({ person }) => person?.extension)).toEqual(['201'])
})

test('an agent has the whole time to say how a call went, however short the last one took them', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const { exchange } = open().pbx
  exchange.beginWrapUp('Agent/2001', 20_000)
  exchange.endWrapUp('Agent/2001')
  vi.advanceTimersByTime(15_000)
  exchange.beginWrapUp('Agent/2001', 20_000)
  vi.advanceTimersByTime(15_000)
  expect([...exchange.inWrapUp.keys()]).toEqual(['Agent/2001'])
  vi.advanceTimersByTime(5000)
  expect(exchange.inWrapUp.size).toBe(0)
})

test('what an agent has written to a call stands in the customer’s history', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  const { pbx, callFrom } = open()
  const { agents, archive, callNotes } = pbx.centre
  const [agent] = agents.all
  agents.login(agent!)
  const caller = callFrom('0012025550143', '502')
  vi.advanceTimersByTime(RINGING_MS)
  const [leg] = pbx.exchange.legsOf(agent!.person)
  callNotes.set(leg!.record.cdr_uid, { subject: 'Anemometers', notes: 'Thursday' })
  caller.end()
  expect(archive.find(caller.uid)).toMatchObject({ subject: 'Anemometers', description: 'Thursday' })
})
