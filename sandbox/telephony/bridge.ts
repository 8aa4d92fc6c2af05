// Two parties who speak with each other, and the ringing that leads to it.
import type { Leg, Place } from './legs/leg.ts'
import { Cause } from './legs/phone.ts'

/** How long two simulated people have something to say to each other. */
const SMALL_TALK_MS = 120_000

/** Connects two legs. When one of them goes, the other is abandoned. */
export function bridge(first: Leg, second: Leg): void {
  const opposite = (leg: Leg) => (leg === first ? second : first)
  const place: Place = {
    opposite,
    heardBy: (leg) => [opposite(leg)],
    left(leg) {
      if (opposite(leg).place === place) opposite(leg).abandon(Cause.HUNG_UP)
    },
  }
  for (const leg of [first, second]) {
    leg.place = place
    leg.meet(opposite(leg).party)
    leg.connect()
  }
  const timer = setInterval(() => {
    if (first.place !== place) clearInterval(timer)
    else if (!first.isAttended && !second.isAttended) first.end()
  }, SMALL_TALK_MS).unref()
}

const GIVE_UP_MS = 30_000

export interface Hunt {
  /** The leg that waits for the answer, if there is one. */
  caller?: Leg
  answered(leg: Leg): void
  /** Called when nobody is left who could answer, with the last cause. */
  failed(cause: Cause): void
}

/** Lets legs ring until the first answers. Returns a function that calls it off. */
export function hunt(callees: Leg[], outcome: Hunt): () => void {
  const ringing = new Set(callees)
  const stop = (cause: Cause) => {
    clearTimeout(timer)
    for (const leg of ringing) {
      leg.place = undefined
      leg.end(cause)
    }
    ringing.clear()
  }
  const fail = (cause: Cause) => {
    stop(cause)
    outcome.failed(cause)
  }
  const timer = setTimeout(() => fail(Cause.NO_ANSWER), GIVE_UP_MS).unref()

  const place: Place = {
    opposite: () => outcome.caller,
    answered(leg) {
      ringing.delete(leg)
      stop(Cause.ANSWERED_ELSEWHERE)
      outcome.answered(leg)
    },
    left(leg, cause) {
      ringing.delete(leg)
      // Whoever hangs up on a call that still rings declines it.
      if (ringing.size === 0) fail(cause === Cause.HUNG_UP ? Cause.DECLINED : cause)
    },
  }
  for (const leg of callees) leg.place = place
  return () => stop(Cause.HUNG_UP)
}

/** Lets the callees ring while the caller waits. */
export function ringFor(caller: Leg, callees: Leg[], failed = (cause: Cause) => caller.abandon(cause)): void {
  const callOff = hunt(callees, { caller, answered: (callee) => bridge(callee, caller), failed })
  caller.place = { left: callOff }
  caller.phone?.ringBack?.()
}
