// The state of the agent who works here, in words that follow the clock.
import { computed } from 'vue'
import { useAgentsStore } from '#ui/contactCentre/engine/people/agentsStore.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { formatClockTime } from '#ui/foundation/time/duration.ts'
import { useCurrentTime } from '#ui/foundation/time/useCurrentTime.ts'

export function useOwnState() {
  const agents = useAgentsStore()
  const now = useCurrentTime()

  /** Nobody is at work of whom the service hasn't told. */
  const state = computed(() => {
    if (agents.currentAgent?.isPaused) return 'paused'
    return agents.currentAgent?.isOnline ? 'online' : 'offline'
  })
  const name = computed(() => {
    if (state.value === 'paused') return t('agent.paused')
    return state.value === 'online' ? t('presence.available') : t('common.offline')
  })
  /** "Lunch (0:04:12)"; empty unless the agent pauses for a reason. */
  const pause = computed(() => {
    const { pauseReason = '', pauseTime = 0 } = agents.currentAgent?.status ?? {}
    if (state.value !== 'paused' || !pauseReason || !pauseTime)
      return state.value === 'paused' ? pauseReason : ''
    // The service's clock may be ahead of the computer's.
    return `${pauseReason} (${formatClockTime(Math.max(0, now.value - pauseTime))})`
  })
  return { state, name, pause }
}
