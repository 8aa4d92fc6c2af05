// The state of an agent, as the dashboards show and filter it.
import type { Agent } from '#ui/contactCentre/engine/people/agent.ts'
import { AgentState } from '#ui/contactCentre/records/agentState.ts'
import { t } from '#ui/foundation/internationalisation.ts'

const marks = {
  [AgentState.OFFLINE]: 'offline',
  [AgentState.ONLINE]: 'online',
  [AgentState.PAUSED]: 'paused',
  [AgentState.PAUSED_WITH_REASON]: 'paused',
} as const
export type AgentMark = (typeof marks)[AgentState]

export const getStatusIndicator = (state: AgentState): AgentMark => marks[state]

export const stateOptions = (): { id: AgentMark; value: string }[] => [
  { id: 'online', value: t('presence.logged-in') },
  { id: 'paused', value: t('agent.paused') },
  { id: 'offline', value: t('agent.logged-out') },
]

/** The name of an agent's state, with the reason of a pause. */
export function stateText({ status: { state, pauseReason } }: Pick<Agent, 'status'>): string {
  const mark = getStatusIndicator(state)
  const label = stateOptions().find(({ id }) => id === mark)?.value ?? ''
  return mark === 'paused' && pauseReason ? `${label} (${pauseReason})` : label
}

/** When an agent's state began, in seconds since the epoch; 0 for somebody who is offline. */
export function stateSince({ status: { state, loginTime, pauseTime } }: Pick<Agent, 'status'>): number {
  const mark = getStatusIndicator(state)
  if (mark === 'offline') return 0
  return mark === 'online' ? loginTime : pauseTime
}
