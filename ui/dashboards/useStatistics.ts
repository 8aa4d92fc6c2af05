// Keeps the contact-centre service's statistics of the day current while a dashboard shows them.
import { useDocumentVisibility } from '@vueuse/core'
import { onScopeDispose, watch } from 'vue'
import { ANSWER_MS, GRACE_MS } from '#ui/dashboards/engine/usePolling.ts'
import { logger } from '#ui/foundation/logger.ts'

interface Statistics<Answer> {
  isShown: () => boolean
  /** In milliseconds. */
  period: number
  ask: (signal: AbortSignal) => Promise<Answer>
  /** Takes an answer. Fails for one that makes no sense. Nothing is taken once the dashboard is hidden or gone. */
  take: (answer: Answer) => void
  /** Drops what was taken, so that nothing of it counts as known. */
  forget: () => void
  /** A failure leaves what is known, until that is old. */
  isPatient?: boolean
}

export const DAILY_STATS_PERIOD = 60_000
/** How many periods after its answer what is known counts as old. */
const LONGEST = 3

/** One request follows the other, so no answer can go back in time. */
export function useStatistics<Answer>(statistics: Statistics<Answer>): void {
  const { isShown, period, ask, take, forget, isPatient } = statistics
  const visibility = useDocumentVisibility()
  let answeredAt = Infinity
  const forgetOld = () => Date.now() - answeredAt > LONGEST * period && forget()

  async function follow(ended: AbortSignal): Promise<void> {
    const grace = setTimeout(forgetOld, GRACE_MS)
    try {
      const answer = await ask(AbortSignal.any([ended, AbortSignal.timeout(ANSWER_MS)]))
      if (ended.aborted) return
      take(answer)
      answeredAt = Date.now()
    } catch (error) {
      if (ended.aborted) return
      logger.omni.error('Failed to fetch dashboard stats', { error: String(error) })
      if (isPatient) forgetOld()
      else forget()
    } finally {
      clearTimeout(grace)
    }
    const timer = setTimeout(() => void follow(ended), period)
    ended.addEventListener('abort', () => clearTimeout(timer), { once: true })
  }

  watch(
    () => isShown() && visibility.value === 'visible',
    (shown, _before, onCleanup) => {
      if (!shown) return
      const end = new AbortController()
      onCleanup(() => end.abort())
      void follow(end.signal)
    },
    { immediate: true },
  )
  // Nothing is kept for the next visit, which may be hours later.
  onScopeDispose(forget)
}
