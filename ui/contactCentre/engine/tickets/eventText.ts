// What has happened to a conversation, in words. Names are looked up when it is shown: they may come later, or change.
import { useAgentsStore } from '#ui/contactCentre/engine/people/agentsStore.ts'
import { useQueuesStore } from '#ui/contactCentre/engine/people/queuesStore.ts'
import {
  MessageSenderType,
  OmniAssignType,
  OmniChatRoomEvent,
  type OmniRoomEventRecord,
  type OmniTicketStatus,
} from '#ui/contactCentre/omni.wire.ts'
import { t, type MessageKey } from '#ui/foundation/internationalisation.ts'

const statusText = (status: OmniTicketStatus = 'Open'): string =>
  t(`cc.ticket-statuses.${status.toLowerCase() as Lowercase<OmniTicketStatus>}`)

const assigned: Readonly<Record<string, MessageKey>> = {
  [OmniAssignType.MANUAL]: 'cc.chat-room-events.assigned.manual',
  [OmniAssignType.AUTOMATIC]: 'cc.chat-room-events.assigned.automatic',
  [OmniAssignType.RETURNING_CUSTOMER]: 'cc.chat-room-events.assigned.returning-customer',
  [OmniAssignType.DIRECT_TRANSFER]: 'cc.chat-room-events.assigned.direct-transfer',
}

/** The event in words; empty for one that we don't know. */
export function eventText(event: OmniRoomEventRecord): string {
  const agent = (id = '') => useAgentsStore().getAgentNameById(id)
  const queue = (id = '') => useQueuesStore().getQueueNameById(id)

  switch (event.name) {
    case OmniChatRoomEvent.CONVERSATION_STARTED:
      return t('cc.chat-room-events.conversation-started')
    case OmniChatRoomEvent.CONVERSATION_FINISHED:
      return t('cc.chat-room-events.conversation-finished')
    case OmniChatRoomEvent.CUSTOMER_LEFT_CHAT:
      return t('cc.chat-room-events.customer-left-chat')
    case OmniChatRoomEvent.JOINED_QUEUE:
      return t('cc.chat-room-events.joined-queue', { queueName: queue(event.queue_id) })
    case OmniChatRoomEvent.ASSIGNED:
      return t(assigned[event.type ?? ''] ?? 'cc.chat-room-events.assigned.default', {
        agentName: agent(event.agent_id),
      })
    case OmniChatRoomEvent.FIRST_RESPONSE_TIMEOUT:
      return t('cc.chat-room-events.first-response-timeout', {
        agent: agent(event.from_agent_id),
        queue: queue(event.queue_id),
      })
    case OmniChatRoomEvent.TRANSFERRED: {
      const queues = {
        fromQueueName: queue(event.from_queue_id),
        toQueueName: queue(event.to_queue_id),
      }
      if (!event.from_agent_id?.toUpperCase().startsWith(MessageSenderType.AGENT))
        return t('cc.chat-room-events.transferred.from-queue', queues)
      const toAgentName = agent(event.to_agent_id)
      const fromAgentName = agent(event.from_agent_id)
      const text = t('cc.chat-room-events.transferred.from-agent', { ...queues, fromAgentName, toAgentName })
      return toAgentName ? `${text} (${t('cc.agent')} ${toAgentName})` : text
    }
    case OmniChatRoomEvent.TICKET_STATUS_CHANGE: {
      const statuses = { oldStatus: statusText(event.old_status), newStatus: statusText(event.new_status) }
      return event.agent_id === MessageSenderType.SYSTEM
        ? t('cc.chat-room-events.ticket-status-change.system', statuses)
        : t('cc.chat-room-events.ticket-status-change.agent', {
            agentName: agent(event.agent_id),
            ...statuses,
          })
    }
    default:
      return ''
  }
}
