// The calls with which the demo begins: two parked ones, and a room in use.
import { defaultLot, parkingLots } from '#sandbox/company/numberPlan.ts'
import { customers, overTheLine, stranger, type Party } from '#sandbox/company/outsiders.ts'
import { partyOf } from './callees.ts'
import { findConference } from './conference.ts'
import type { Exchange } from './exchange.ts'
import type { Leg } from './legs/leg.ts'
import { silent, type Voice } from './media/voices.ts'
import { offHook } from './offHook.ts'
import { park } from './parking.ts'

const waiting = [
  { caller: customers.marcus, parkedBy: '101', lot: defaultLot },
  { caller: stranger, parkedBy: '301', lot: parkingLots.at(-1) },
]

function extra(exchange: Exchange, party: Party, voice?: Voice): Leg {
  return Object.assign(offHook(exchange, party, stranger, voice), { isScenery: true })
}

/** Parks the callers of the demo who are on no call. */
export function parkCallers(exchange: Exchange): void {
  const busy = new Set([...exchange.legs.values()].map(({ party }) => party.number))
  for (const { caller, parkedBy, lot } of waiting) {
    const parker = exchange.findPerson(parkedBy)
    if (parker && lot && !busy.has(caller.number))
      park(exchange, extra(exchange, overTheLine(caller)), partyOf(parker), lot)
  }
}

export function setScenery(exchange: Exchange): void {
  parkCallers(exchange)
  const room = findConference(exchange, '803')
  const listener = extra(exchange, overTheLine(customers.dana), silent)
  room?.join(extra(exchange, customers.oliver))
  room?.join(listener)
  room?.mute(listener, true)
}
