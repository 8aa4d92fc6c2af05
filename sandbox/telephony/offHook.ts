// Calls that simulated people place.
import type { Person } from '#sandbox/company/company.ts'
import type { Party } from '#sandbox/company/outsiders.ts'
import { partyOf } from './callees.ts'
import { dial } from './dialPlan.ts'
import type { Exchange } from './exchange.ts'
import { Leg } from './legs/leg.ts'
import { SimulatedPhone } from './legs/simulatedPhone.ts'
import { talking, type Voice } from './media/voices.ts'

/** Lifts the receiver of a simulated phone for a call to somebody. */
export function offHook(exchange: Exchange, who: Party | Person, other: Party, voice?: Voice): Leg {
  const person = 'extension' in who ? who : undefined
  const party = 'extension' in who ? partyOf(who) : who
  const phone = new SimulatedPhone(voice ?? talking(party.name || party.number))
  return new Leg(exchange, { party, ...(person && { person }), other, incoming: 0 }, phone)
}

/** Has a simulated colleague call a user, so that a single user can try an incoming call. */
export function callAs(exchange: Exchange, caller: Person, person: Person, voice?: Voice): void {
  dial(exchange, offHook(exchange, caller, partyOf(person), voice), person.extension)
}
