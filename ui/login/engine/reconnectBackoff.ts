// How long the program waits before it signs in again: longer and longer, until the budget is spent. A server that can't
// be reached is tried until it can.

const RECONNECT_BACKOFF_MS: readonly number[] = [500, 1000, 3000, 7000, 15000, 30000, 60000]
export const MAX_ATTEMPTS = RECONNECT_BACKOFF_MS.length
/**
 * No later pause follows an attempt that nobody has answered: most likely a network is gone beyond the user's own, which
 * comes back without a notice, and a server that is down has no work with it.
 */
const LONGEST_UNANSWERED = 3

export interface NextAttempt {
  /** Its number, from 1 on. */
  attempt: number
  delayMs: number
}

/**
 * Null once the budget is spent.
 * @param attempts how many there were
 */
export function nextAttempt(attempts: number, wasAnswered: boolean): NextAttempt | null {
  const used = wasAnswered ? attempts : Math.min(attempts, LONGEST_UNANSWERED)
  const pause = RECONNECT_BACKOFF_MS[used]
  if (pause === undefined) return null
  // A server that is back would have all its clients at once.
  return { attempt: used + 1, delayMs: wasAnswered ? pause : Math.round(pause * (1 - Math.random() / 2)) }
}
