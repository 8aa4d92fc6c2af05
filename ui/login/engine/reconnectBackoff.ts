// Signs in again after a lost link, with longer and longer pauses, until it works or the budget is spent. A server that
// can't be reached is tried until it can.
import { ref } from 'vue'
import { logger } from '#ui/foundation/logger.ts'

const RECONNECT_BACKOFF_MS: readonly number[] = [500, 1000, 3000, 7000, 15000, 30000, 60000]
/**
 * No later pause follows an attempt that nobody has answered: most likely a network is gone beyond the user's own, which
 * comes back without a notice, and a server that is down has no work with it.
 */
const LONGEST_UNANSWERED = 3
/** A session that ends sooner was one more failed attempt: a server may accept every login and close at once. */
const LASTING_SESSION_MS = 30_000

/** Outlives the sign-in view, which is gone while a session lasts. */
let lastSession: { since: number; attempts: number } | undefined

export class ReconnectBackoff {
  /** An attempt is due. */
  readonly isPending = ref(false)
  readonly #attempt: (details: { attempt: number; maxAttempts: number }) => void
  #attempts = 0
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(attempt: (details: { attempt: number; maxAttempts: number }) => void) {
    this.#attempt = attempt
  }

  get attemptsUsed(): number {
    return this.#attempts
  }

  schedule({ wasAnswered = true } = {}): void {
    this.cancelPending()
    if (!wasAnswered) this.#attempts = Math.min(this.#attempts, LONGEST_UNANSWERED)
    const maxAttempts = RECONNECT_BACKOFF_MS.length
    const pause = RECONNECT_BACKOFF_MS[this.#attempts]
    if (pause === undefined) {
      logger.cvproxy.warn('[CONN] Reconnect budget exhausted', { totalAttempts: this.#attempts })
      return
    }
    // A server that is back would have all its clients at once.
    const delayMs = wasAnswered ? pause : Math.round(pause * (1 - Math.random() / 2))
    const attempt = ++this.#attempts
    logger.cvproxy.info('[CONN] Scheduling reconnect', { attempt, maxAttempts, delayMs })
    this.isPending.value = true
    this.#timer = setTimeout(() => {
      this.isPending.value = false
      this.#attempt({ attempt, maxAttempts })
    }, delayMs)
  }

  /** The next attempt is due when there is a network again, which starts a sequence of its own. */
  awaitNetwork(): void {
    this.isPending.value = true
  }

  noteSessionStart(): void {
    lastSession = { since: Date.now(), attempts: this.#attempts }
  }

  /** Whether the session that has just ended didn't last. The sequence that led to it then goes on. */
  resumeAfterShortSession(): boolean {
    const ended = lastSession
    lastSession = undefined
    if (!ended || Date.now() - ended.since >= LASTING_SESSION_MS) return false
    this.#attempts = ended.attempts
    return true
  }

  cancelPending(): void {
    clearTimeout(this.#timer)
    this.isPending.value = false
  }

  /** The next sequence begins with the shortest pause. */
  reset(): void {
    this.cancelPending()
    this.#attempts = 0
  }
}
