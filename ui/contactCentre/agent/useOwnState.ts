// The state of the agent who works here, in words that follow the clock.
import { computed } from 'vue'
import { useAgentsStore } from '#ui/contactCentre/engine/people/agentsStore.ts'
import { ownState, type OwnState } from '#ui/contactCentre/engine/people/ownState.ts'
import { t, type MessageKey } from '#ui/foundation/internationalisation.ts'
import { formatClockTime } from '#ui/foundation/time/duration.ts'
import { useCurrentTime } from '#ui/foundation/time/useCurrentTime.ts'

const names: Readonly<Record<OwnState, MessageKey>> = {
  online: 'presence.available',
  paused: 'agent.paused',
  offline: 'common.offline',
  'logged-in': 'presence.logged-in',
  unknown: 'presence.unknown',
}

export function useOwnState() {
  const agents = useAgentsStore()
  const now = useCurrentTime()

  const state = computed(ownState)
  const name = computed(() => t(names[state.value]))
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
