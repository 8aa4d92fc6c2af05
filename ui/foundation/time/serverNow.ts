// Now, for what stands beside times that the PBX gave. This computer's clock may be hours slow: the user's newest message
// would stand above what it answers, and what has just begun not have begun yet.
import { onEnd } from '#ui/foundation/endings.ts'
import { steadyNow } from '#ui/foundation/time/steadyNow.ts'

/** What lies further ahead is no time at which something has happened. */
const MOST_MS = 24 * 3_600_000

/** How far the PBX is ahead of the steady clock, or further. */
let lead = -Infinity
onEnd('user', () => (lead = -Infinity))

/** @param time of something that has happened, in milliseconds since the epoch */
export function noteServerTime(time: number): void {
  const found = time - steadyNow()
  if (found < MOST_MS) lead = Math.max(lead, found)
}

/** In whole milliseconds since the epoch. A clock that is ahead stays ahead: nobody knows how old the latest news is. */
export const serverNow = (): number => Math.max(Date.now(), Math.round(steadyNow() + lead))
