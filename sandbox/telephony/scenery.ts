// The calls that go on from the start: two parked ones and a room in use.
import { defaultLot, parkingLots } from '../company/numberPlan.ts'
import { customers, overTheLine, stranger, type Party } from '../company/outsiders.ts'
import { partyOf } from './callees.ts'
import { findConference } from './conference.ts'
import type { Exchange } from './exchange.ts'
import { silent, type Voice } from './media/voices.ts'
import { offHook } from './offHook.ts'
import { park } from './parking.ts'

export function setScenery(exchange: Exchange): void {
  const extra = (party: Party, voice?: Voice) =>
    Object.assign(offHook(exchange, party, stranger, voice), { isScenery: true })

  for (const [caller, extension, lot] of [
    [customers.marcus, '101', defaultLot],
    [stranger, '301', parkingLots.at(-1)],
  ] as const) {
    const parker = exchange.findPerson(extension)
    if (parker && lot) park(exchange, extra(overTheLine(caller)), partyOf(parker), lot)
  }

  const room = findConference(exchange, '803')
  const listener = extra(overTheLine(customers.dana), silent)
  room?.join(extra(customers.oliver))
  room?.join(listener)
  room?.mute(listener, true)
}
