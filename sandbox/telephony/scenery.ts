// Calls of simulated people, and those that go on from the start: two parked calls and a room in use.
import type { Person } from '../company/company.ts'
import { defaultLot, parkingLots } from '../company/numberPlan.ts'
import { customers, overTheLine, stranger, type Party } from '../company/outsiders.ts'
import { partyOf } from './callees.ts'
import { findConference } from './conference.ts'
import type { Exchange } from './exchange.ts'
import { Leg } from './legs/leg.ts'
import { SimulatedPhone } from './legs/simulatedPhone.ts'
import { silent, talking, type Voice } from './media/voices.ts'
import { park } from './parking.ts'

/** Somebody has lifted the receiver of a simulated phone. */
export function offHook(exchange: Exchange, who: Party | Person, other: Party, voice?: Voice): Leg {
  const person = 'extension' in who ? who : undefined
  const party = 'extension' in who ? partyOf(who) : who
  const phone = new SimulatedPhone(voice ?? talking(party.name || party.number))
  return new Leg(exchange, { party, ...(person && { person }), other, incoming: 0 }, phone)
}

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
