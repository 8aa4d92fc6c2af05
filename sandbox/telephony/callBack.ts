// Echo calls somebody who asked for it, so that a single user can try an incoming call.
import type { Person } from '../company/company.ts'
import { dial } from './dialPlan.ts'
import type { Exchange } from './exchange.ts'
import { partyOf } from './callees.ts'
import { echoing } from './media/voices.ts'
import { offHook } from './scenery.ts'

export function callBack(exchange: Exchange, person: Person): void {
  dial(exchange, offHook(exchange, exchange.pbx.company.echo, partyOf(person), echoing()), person.extension)
}
