import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { findPerson } from '#sandbox/control/callers.ts'
import { Pbx } from '#sandbox/pbx.ts'
import { dial } from '#sandbox/telephony/dialPlan.ts'
import { RINGING_MS } from '#sandbox/telephony/legs/simulatedPhone.ts'
import { offHook } from '#sandbox/telephony/offHook.ts'
import { callerLife } from './callers.ts'

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval', 'setImmediate'] }))
afterEach(() => void vi.useRealTimers())

test('an agent who has just come gets a call within a minute, and no colleague who comes snatches it', () => {
  const pbx = new Pbx([callerLife], () => undefined)
  const { centre, clients, exchange } = pbx
  onTestFinished(() => exchange.close())
  const person = findPerson(pbx, 'samuel@larkfield.test')
  const link = { person, send: () => undefined } as never
  clients.add(link)
  centre.links.add(link)
  centre.agents.login(centre.agents.find('Agent/2002')!)
  vi.advanceTimersByTime(45_000)
  centre.agents.login(centre.agents.find('Agent/2004')!)
  vi.advanceTimersByTime(5000)
  expect(exchange.legsOf(person)).toHaveLength(1)
})

test('users who call a queue are answered one after the other, also while no agent is signed in, who goes after that', () => {
  const pbx = new Pbx([callerLife], () => undefined)
  const { centre, clients, exchange } = pbx
  onTestFinished(() => exchange.close())
  const [first, second] = ['nora', 'tomasz'].map((name) => {
    const person = findPerson(pbx, `${name}@larkfield.test`)
    clients.add({ person, send: () => undefined } as never)
    const leg = offHook(exchange, person, { number: '501', name: '' })
    dial(exchange, leg, '501')
    return leg
  })
  vi.advanceTimersByTime(RINGING_MS)
  expect(first!.opposite?.party.name).toBe('Agnieszka Zielińska')
  first!.end()
  vi.advanceTimersByTime(10_000)
  expect(second!.opposite?.party.name).toBe('Agnieszka Zielińska')
  second!.end()
  expect(centre.agents.all.filter((agent) => centre.agents.shiftOf(agent))).toEqual([])
})
