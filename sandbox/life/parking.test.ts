import { expect, onTestFinished, test, vi } from 'vitest'
import { findPerson } from '#sandbox/control/callers.ts'
import { Pbx } from '#sandbox/pbx.ts'
import { dial } from '#sandbox/telephony/dialPlan.ts'
import { offHook } from '#sandbox/telephony/offHook.ts'
import { parkingLife } from './parking.ts'

test('whoever is picked up from slot 701 waits there again, but not during that call', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval', 'setImmediate'] })
  onTestFinished(() => void vi.useRealTimers())
  const pbx = new Pbx([parkingLife], () => undefined)
  const { exchange } = pbx
  onTestFinished(() => exchange.close())
  vi.advanceTimersByTime(60_000)
  const slots = [...exchange.parked.keys()]
  expect(slots).toEqual([701, 721])
  const user = offHook(exchange, findPerson(pbx, 'nora@larkfield.test'), { number: '701', name: '' })
  dial(exchange, user, '701')
  vi.advanceTimersByTime(60_000)
  expect([user.opposite?.party.number, ...exchange.parked.keys()]).toEqual(['0012025550143', 721])
  user.end()
  vi.advanceTimersByTime(20_000)
  expect(new Set(exchange.parked.keys())).toEqual(new Set(slots))
})
