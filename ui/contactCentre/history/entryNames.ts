// The names in a former conversation. Where its record has none they are looked up when they are shown, since they may come later.
import { useAgentsStore } from '#ui/contactCentre/engine/people/agentsStore.ts'
import { useQueuesStore } from '#ui/contactCentre/engine/people/queuesStore.ts'
import type { HistoryTicket } from '#ui/contactCentre/records/historyTicket.ts'

export const queueNameOf = ({ queueName, queueId }: HistoryTicket): string =>
  queueName.trim() || useQueuesStore().getQueueNameById(queueId)

export const agentNameOf = ({ agentName, agent }: HistoryTicket): string =>
  agentName.trim() || useAgentsStore().getAgentNameById(agent)
