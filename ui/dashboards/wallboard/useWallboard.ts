// The wallboard's figures, of one ring group or queue, or of all.
import { computed, ref, type Ref } from 'vue'
import { MetricsService } from '#ui/dashboards/engine/metricsService.ts'
import { usePolling } from '#ui/dashboards/engine/usePolling.ts'
import type { DailyStatsResponse, RealtimeStatsResponse } from '#ui/dashboards/metrics.wire.ts'
import type { DashboardMode } from '#ui/state/dashboard.ts'

/** Times are seconds. What isn't known is left out. */
export interface WallboardMetrics {
  waitingCalls?: number
  online?: number
  paused?: number
  loggedIn?: number
  onCall?: number
  idle?: number
  abandoned?: number
  answered?: number
  avgTalkTime?: number
  avgWaitTime?: number
  completedCalls?: number
}

/** A server may leave out what is 0. */
const count = (value: unknown) => (typeof value === 'number' ? value : 0)

export function useWallboard(of: {
  mode: () => DashboardMode
  /** The name of the ring group or queue; undefined for all. */
  name: () => string | undefined
  period: () => number
  isActive: () => boolean
}): Readonly<Ref<WallboardMetrics>> {
  const service = MetricsService.getInstance()
  const [state, day] = [ref<WallboardMetrics>({}), ref<WallboardMetrics>({})]
  const isErg = () => of.mode() === 'erg'

  usePolling<RealtimeStatsResponse, DailyStatsResponse>({
    isActive: of.isActive,
    period: of.period,
    subject: () => `${of.mode()} ${of.name() ?? ''}`,
    state: {
      forget: () => (state.value = {}),
      ask: (signal) =>
        isErg() ? service.getErgs(signal, of.name()) : service.getQueuesRealtimeStatistics(signal, of.name()),
      take: ({ waiting_calls, members }) =>
        Object.assign(state.value, {
          waitingCalls: count(waiting_calls),
          loggedIn: count(members.logged_in),
          onCall: count(members.on_call),
          idle: count(members.idle),
          online: members.online ?? state.value.online,
          paused: members.paused ?? state.value.paused,
        }),
    },
    day: {
      forget: () => (day.value = {}),
      ask: (signal) =>
        isErg()
          ? service.getErgDailyStats(signal, of.name())
          : service.getQueuesDailyStatistics(signal, of.name()),
      take: (answer) =>
        (day.value = {
          completedCalls: count(answer.completed),
          answered: count(answer.answered),
          abandoned: count(answer.abandoned),
          avgWaitTime: count(answer.average_wait_time),
          avgTalkTime: count(answer.average_talk_time),
        }),
    },
  })
  return computed(() => ({ ...state.value, ...day.value }))
}
