// Calls that wait in a slot of a parking lot until somebody dials it.
import { CallNews, type ParkedCallEvent, type ParkedCallRecord } from '#ui/session/calls.wire.ts'
import type { ParkingLotRecord } from '#ui/session/configuration.wire.ts'
import type { Party } from '#sandbox/company/outsiders.ts'
import { bridge } from './bridge.ts'
import type { Exchange } from './exchange.ts'
import type { Leg } from './legs/leg.ts'

export interface ParkedCall {
  leg: Leg
  record: ParkedCallRecord
}

/** Parks a leg, and gives whether it did: the lot may be full. */
export function park(exchange: Exchange, leg: Leg, parker: Party, lot: ParkingLotRecord): boolean {
  let slot = lot.start
  while (exchange.parked.has(slot)) slot++
  if (slot > lot.end) return false

  const record: ParkedCallRecord = {
    uid: leg.uid,
    slot,
    parker_num: parker.number,
    parker_name: parker.name,
    parkee_num: leg.party.number,
    parkee_name: leg.party.name,
  }
  const tell = (event: ParkedCallEvent['event']) =>
    exchange.pbx.clients.tell({ type: 'event', event, ...record })
  leg.leave()
  leg.isScenery = !leg.isAttended
  leg.place = {
    left() {
      exchange.parked.delete(slot)
      tell(CallNews.UNPARKED)
    },
  }
  leg.connect()
  exchange.parked.set(slot, { leg, record })
  tell(CallNews.PARKED)
  return true
}

export function pickUp(caller: Leg, { leg }: ParkedCall): void {
  leg.leave()
  leg.isScenery = false
  bridge(caller, leg)
}
