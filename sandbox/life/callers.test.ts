import { expect, onTestFinished, test, vi } from 'vitest'
import { findPerson } from '../control/callers.ts'
import { Pbx } from '../pbx.ts'
import { dial } from '../telephony/dialPlan.ts'
import { RINGING_MS } from '../telephony/legs/simulatedPhone.ts'
import { offHook } from '../telephony/offHook.ts'
import { callerLife } from './callers.ts'

test('users who call a queue are answered one after the other, also while no agent is signed in, who goes after that', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval', 'setImmediate'] })
  onTestFinished(() => void vi.useRealTimers())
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
