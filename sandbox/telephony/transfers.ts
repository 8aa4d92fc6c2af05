// Handing a call on to somebody else.
import { bridge } from './bridge.ts'
import { dial } from './dialPlan.ts'
import type { Exchange } from './exchange.ts'
import type { Leg } from './legs/leg.ts'

/** The other party is sent on, which ends the call for whoever sent them. */
export function transferBlind(exchange: Exchange, other: Leg, number: string): void {
  other.leave()
  dial(exchange, other, number)
}

/** The leg calls the target while the other party waits. The transfer is complete when the leg ends. */
export function consult(exchange: Exchange, leg: Leg, waiting: Leg, number: string): void {
  waiting.place = { left: () => (leg.consultation = undefined) }
  leg.place = undefined
  leg.consultation = {
    cancel() {
      leg.consultation = undefined
      leg.leave()
      bridge(leg, waiting)
    },
    handOver() {
      leg.consultation = undefined
      const target = leg.opposite
      // A target who still rings is free for the call that follows.
      if (!target) leg.leave()
      if (target) bridge(waiting, target)
      else transferBlind(exchange, waiting, number)
    },
  }
  dial(exchange, leg, number)
}
