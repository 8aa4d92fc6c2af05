// Handing a call on to somebody else.
import { bridge } from './bridge.ts'
import { dial } from './dialPlan.ts'
import type { Exchange } from './exchange.ts'
import type { Leg } from './legs/leg.ts'
import type { Cause } from './legs/phone.ts'

/** Sends the other party on, which ends the call for whoever sent them. */
export function transferBlind(exchange: Exchange, other: Leg, number: string): void {
  other.leave()
  dial(exchange, other, number)
}

/**
 * The leg calls the target while the other party waits. The transfer is complete when the leg ends.
 * @param failed called when the target or the waiting party has gone. The leg then speaks with the one who is left.
 */
export function consult(
  exchange: Exchange,
  leg: Leg,
  waiting: Leg,
  number: string,
  failed: (cause: Cause) => void,
): void {
  waiting.place = {
    left(_, cause) {
      if (!leg.consultation) return
      leg.consultation = undefined
      failed(cause)
    },
  }
  leg.place = undefined
  const cancel = () => {
    leg.consultation = undefined
    leg.leave()
    bridge(leg, waiting)
  }
  leg.consultation = {
    waiting,
    cancel,
    fail(cause) {
      cancel()
      failed(cause)
    },
    handOver() {
      leg.consultation = undefined
      const target = leg.opposite
      // If the target still rings, the attempt ends here, and the waiting party calls the target anew.
      if (!target) leg.leave()
      if (target) bridge(waiting, target)
      else transferBlind(exchange, waiting, number)
    },
  }
  dial(exchange, leg, number)
}
