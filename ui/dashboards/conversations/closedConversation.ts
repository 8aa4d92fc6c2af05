// Opens the details of a closed conversation.
import { useAgentsStore } from '#ui/contactCentre/engine/people/agentsStore.ts'
import { useQueuesStore } from '#ui/contactCentre/engine/people/queuesStore.ts'
import { Ticket } from '#ui/contactCentre/engine/tickets/ticket.ts'
import { OmniTicketStatus, type ClosedConversation } from '#ui/contactCentre/omni.wire.ts'
import type { HistoryTicket } from '#ui/contactCentre/records/historyTicket.ts'
import { useModalsStore } from '#ui/state/modals.ts'

export function closedConversationAction(row: ClosedConversation): void {
  const { conversationId, channel, customer, customerName, dateTime, duration, queue, agent } = row
  const entry: HistoryTicket = {
    ticketId: conversationId,
    creationTime: Math.max(0, dateTime - duration),
    channel,
    subject: row.subject,
    queueId: queue,
    queueName: useQueuesStore().getQueueNameById(queue),
    agent,
    agentName: useAgentsStore().getAgentNameById(agent),
    direction: row.direction,
    answered: row.answered,
    description: row.description,
    duration,
    closedTime: dateTime,
    ext: '',
    messages: [],
    hasMoreMessages: false,
    hasRecording: row.hasRecording,
  }
  const ticket = new Ticket({
    ticket_id: conversationId,
    assignee: agent,
    queue_id: queue,
    channel,
    endpoint: '',
    ticket_status: OmniTicketStatus.CLOSED,
    creation_time: entry.creationTime,
    customer_id: customer,
    customer_name: customerName,
    channel_user_info: { name: customerName, email: customer, number: customer },
    subject: row.subject,
    description: row.description,
  })
  ticket.customerHistory = { tickets: [entry], hasMore: false }
  ticket.selectedHistoryTicket = entry
  const modals = useModalsStore()
  modals.updateConversationHistoryModalData(ticket)
  modals.toggleDisplayConversationHistoryModal()
}
