import { expect, onTestFinished, test, vi } from 'vitest'
import { findPerson } from '../control/callers.ts'
import { Pbx } from '../pbx.ts'
import { dial } from '../telephony/dialPlan.ts'
import { RINGING_MS } from '../telephony/legs/simulatedPhone.ts'
import { offHook } from '../telephony/offHook.ts'
import { callerLife } from './callers.ts'

test('a user who calls a queue is answered, also while no agent is signed in, and the agent goes after that', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  const pbx = new Pbx([callerLife], () => undefined)
  const { centre, clients, exchange } = pbx
  onTestFinished(() => exchange.close())
  const nora = findPerson(pbx, 'nora@larkfield.test')
  clients.add({ person: nora, send: () => undefined } as never)
  const leg = offHook(exchange, nora, { number: '501', name: '' })
  dial(exchange, leg, '501')
  vi.advanceTimersByTime(RINGING_MS)
  expect(leg.opposite?.party.name).toBe('Agnieszka Zielińska')
  leg.end()
  expect(centre.agents.all.filter((agent) => centre.agents.shiftOf(agent))).toEqual([])
})
