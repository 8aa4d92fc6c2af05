// How long the program waits before it signs in again: longer and longer, until the budget is spent. A server that can't
// be reached is tried until it can, and so is one that accepts each login and soon loses the link.

const RECONNECT_BACKOFF_MS: readonly number[] = [500, 1000, 3000, 7000, 15000, 30000, 60000]
export const MAX_ATTEMPTS = RECONNECT_BACKOFF_MS.length
/**
 * The place of the longest pause after an attempt that nobody has answered, or after a session that was short: most
 * likely a network comes and goes beyond the user's own, without a notice.
 */
const LONGEST_ON_BAD_NETWORK = 3

export interface NextAttempt {
  /** Its number, from 1 on. */
  attempt: number
  delayMs: number
}

/**
 * The next attempt and the pause before it; null once the budget is spent.
 * @param attempts how many there were
 * @param shortSessions how many there were in a row before these attempts
 */
export function nextAttempt(attempts: number, wasAnswered: boolean, shortSessions = 0): NextAttempt | null {
  const used = wasAnswered ? attempts : Math.min(attempts, LONGEST_ON_BAD_NETWORK)
  const pause = RECONNECT_BACKOFF_MS[Math.max(used, Math.min(shortSessions - 1, LONGEST_ON_BAD_NETWORK))]
  if (pause === undefined) return null
  // The pause differs from client to client, or a server that is back would have them all at once.
  return { attempt: used + 1, delayMs: wasAnswered ? pause : Math.round(pause * (1 - Math.random() / 2)) }
}
