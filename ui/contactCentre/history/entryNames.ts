// What a former conversation is called. Names that its record lacks are looked up when they are shown: they may come later.
import { useAgentsStore } from '#ui/contactCentre/engine/people/agentsStore.ts'
import { useQueuesStore } from '#ui/contactCentre/engine/people/queuesStore.ts'
import type { HistoryTicket } from '#ui/contactCentre/records/historyTicket.ts'
import { t, tLabel } from '#ui/foundation/internationalisation.ts'

export const queueNameOf = ({ queueName, queueId }: HistoryTicket): string =>
  queueName.trim() || useQueuesStore().getQueueNameById(queueId)

export const agentNameOf = ({ agentName, agent }: HistoryTicket): string =>
  agentName.trim() || useAgentsStore().getAgentNameById(agent)

export const subjectLine = ({ subject }: HistoryTicket): string =>
  `${tLabel('meeting.subject')} ${subject || t('common.no-subject')}`
