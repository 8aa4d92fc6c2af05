// Keeps a dashboard current while it shows: its live state, and beside it the day's statistics where it has some. Neither
// fails with the other, and what comes late, for something that is no longer shown, is dropped.
import { useDocumentVisibility, useOnline } from '@vueuse/core'
import { computed, onScopeDispose, readonly, ref, watch, type Ref } from 'vue'
import { t } from '#ui/foundation/internationalisation.ts'
import { logger } from '#ui/foundation/logger.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { ApiError } from '#ui/session/rest/apiClient.ts'
import { dashboardFacts } from '#ui/state/dashboardFacts.ts'

interface Source<Answer> {
  ask: (signal: AbortSignal) => Promise<Answer>
  /** Takes an answer. Fails for one that makes no sense. */
  take: (answer: Answer) => void
  /** Drops what was taken, so that nothing of it counts as known. */
  forget: () => void
}

interface Polling<State, Day> {
  isActive: () => boolean
  /** In milliseconds. */
  period: () => number
  /** What is asked about. Another one begins with nothing known. */
  subject?: () => string
  state: Source<State>
  day?: Source<Day>
  /** Each failure is told at once, and none ends the polling. */
  isPersistent?: boolean
}

export type Knowledge = 'waiting' | 'known' | 'failed'

/** All dashboards share one notice of a failure, and one of a failure to get the day's statistics. */
const NOTICE = 'dashboard-failure'
const DAY_NOTICE = 'dashboard-day-failure'
const MAX_FAILURES = 3
const MAX_DAY_FAILURES = 6
const FIRST_DAY_RETRY_MS = 10_000
const LONGEST_DAY_RETRY_MS = 160_000
/** A service that takes longer has failed. */
export const ANSWER_MS = 30_000
/** How long old figures stay when polling begins again, so that a quick answer takes their place without a gap. */
export const GRACE_MS = 1000
/**
 * A dashboard in a window of its own tries again by itself, since nobody may be there to open it on its wall. The pause
 * between two tries doubles up to the longest.
 */
const [FIRST_STANDALONE_RETRY_MS, LONGEST_STANDALONE_RETRY_MS] = [3750, 60_000]

export function usePolling<State, Day>(polling: Polling<State, Day>): Readonly<Ref<Knowledge>> {
  const { isActive, period, subject, state, day, isPersistent } = polling
  const knowledge = ref<Knowledge>('waiting')
  const visibility = useDocumentVisibility()
  const isOnline = useOnline()
  const shown = computed(() => (isActive() ? (subject?.() ?? '') : undefined))

  function forget() {
    state.forget()
    day?.forget()
    knowledge.value = 'waiting'
  }

  function failWith(error: unknown, timeout?: number) {
    state.forget()
    knowledge.value = 'failed'
    tellFailure(error, { id: NOTICE, timeout })
  }

  let answeredAt = 0
  /** Forgets figures that have grown older than polling lets them, out of sight or while the computer slept. */
  function forgetOld() {
    const longest = MAX_FAILURES * Math.max(period(), ANSWER_MS)
    if (knowledge.value === 'known' && Date.now() - answeredAt > longest) forget()
  }

  /** Polls until the signal ends it, or fails after too many failures in a row. */
  async function follow(ended: AbortSignal): Promise<void> {
    for (let failures = 0; ;) {
      const began = Date.now()
      const grace = setTimeout(forgetOld, GRACE_MS)
      try {
        await refresh(state, ended)
        answeredAt = Date.now()
        failures = 0
        knowledge.value = 'known'
        toast.dismiss(NOTICE)
      } catch (error) {
        if (ended.aborted) return
        if (isPersistent) failWith(error)
        else if (++failures === MAX_FAILURES) throw error
      } finally {
        clearTimeout(grace)
      }
      await sleep(period() - ((Date.now() - began) % period()), ended)
    }
  }

  async function followDay(statistics: Source<Day>, ended: AbortSignal): Promise<void> {
    for (let failures = 0; ;) {
      try {
        await refresh(statistics, ended)
        failures = 0
        toast.dismiss(DAY_NOTICE)
        await sleep(period(), ended)
      } catch (error) {
        if (ended.aborted) return
        if (++failures === MAX_DAY_FAILURES) {
          statistics.forget()
          tellFailure(error, { id: DAY_NOTICE, timeout: Infinity })
        }
        await sleep(Math.min(FIRST_DAY_RETRY_MS * 2 ** (failures - 1), LONGEST_DAY_RETRY_MS), ended)
      }
    }
  }

  async function followState(ended: AbortSignal): Promise<void> {
    let pause = FIRST_STANDALONE_RETRY_MS
    while (!ended.aborted) {
      const before = answeredAt
      try {
        await follow(ended)
      } catch (error) {
        failWith(error, Infinity)
        if (!dashboardFacts.isStandalone) return
        if (answeredAt !== before) pause = FIRST_STANDALONE_RETRY_MS
        await sleep(pause, ended)
        pause = Math.min(2 * pause, LONGEST_STANDALONE_RETRY_MS)
      }
    }
  }

  // The change takes effect at once, so that nothing of the former subject can come in between. After polling was given
  // up, it begins again with a new network.
  watch(
    [shown, visibility, period, isOnline],
    ([now], [before], onCleanup) => {
      if (now !== before) forget()
      if (now === undefined || visibility.value === 'hidden') return
      const end = new AbortController()
      onCleanup(() => end.abort())
      void followState(end.signal)
      if (day) void followDay(day, end.signal)
    },
    { immediate: true, flush: 'sync' },
  )
  onScopeDispose(() => {
    forget()
    for (const notice of [NOTICE, DAY_NOTICE]) toast.dismiss(notice)
  })
  return readonly(knowledge)
}

function tellFailure(error: unknown, options: { id: string; timeout: number | undefined }): void {
  logger.omni.warn('The figures of a dashboard could not be fetched', { error: String(error) })
  const isRefused = error instanceof ApiError && error.response?.status === 401
  if (isRefused) toast.error(t('dashboard.auth-failed'), options)
  else toast.warning(t('dashboard.failed-to-retrieve-data'), options)
}

async function refresh<Answer>({ ask, take }: Source<Answer>, ended: AbortSignal): Promise<void> {
  ended.throwIfAborted()
  const request = new AbortController()
  const { promise: failure, reject } = Promise.withResolvers<never>()
  const end = () => {
    reject(new Error('There was no answer'))
    request.abort()
  }
  const timer = setTimeout(end, ANSWER_MS)
  ended.addEventListener('abort', end)
  try {
    const answer = await Promise.race([ask(request.signal), failure])
    if (!ended.aborted) take(answer)
  } finally {
    clearTimeout(timer)
    ended.removeEventListener('abort', end)
  }
}

function sleep(ms: number, ended: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    const end = () => {
      clearTimeout(timer)
      ended.removeEventListener('abort', end)
      resolve()
    }
    const timer = setTimeout(end, ms)
    ended.addEventListener('abort', end)
  })
}
