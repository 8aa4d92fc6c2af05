// The rows of the active conversations: those of the agent's workspace, and the phone calls in the queues.
import type { QueueCall } from '#ui/contactCentre/engine/people/queue.ts'
import type { Ticket } from '#ui/contactCentre/engine/tickets/ticket.ts'
import { OmniTicketStatus } from '#ui/contactCentre/omni.wire.ts'
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'
import { store } from '#ui/state/store.ts'
import type { TicketState } from '#ui/widgets/channels/ticketStates.ts'

/** What changes is read from the ticket or the call, so that only the cells which show it are drawn anew. */
export interface ActiveConversationRecord {
  readonly id: string
  readonly ticket?: Ticket
  readonly call?: QueueCall
}

export const startOf = ({ ticket, call }: ActiveConversationRecord): number =>
  ticket?.creationTime ?? call?.joinTime ?? 0

/** Newest first; of the same second, conversations before calls. */
export const listConversations = (
  tickets: Iterable<Ticket>,
  calls: Iterable<QueueCall>,
): ActiveConversationRecord[] =>
  [
    ...Array.from(tickets, (ticket): ActiveConversationRecord => ({ id: ticket.id, ticket })),
    ...Array.from(calls, (call): ActiveConversationRecord => ({ id: call.id, call })),
  ].sort((a, b) => startOf(b) - startOf(a))

export const queueIdOf = ({ ticket, call }: ActiveConversationRecord): string =>
  ticket?.queueId ?? call?.queueId ?? ''

export const agentIdOf = ({ ticket, call }: ActiveConversationRecord): string =>
  ticket?.agentId ?? call?.agentId ?? ''

export const channelOf = ({ ticket }: ActiveConversationRecord): OmniChannel =>
  ticket?.channel ?? OmniChannel.VOICE

export const customerOf = ({ ticket, call }: ActiveConversationRecord): string =>
  ticket?.linkCustomerId ?? call?.callerId ?? ''

/** The customer's name. Of callers, only colleagues are known by name. */
export const customerNameOf = ({ ticket, call }: ActiveConversationRecord): string =>
  ticket?.customerName ?? store.state.contacts?.getByExtension(call?.callerId ?? '')?.name ?? ''

const isOpen = ({ inactive, status }: Ticket) => !inactive && status === OmniTicketStatus.OPEN

export function stateOf({ ticket, call }: ActiveConversationRecord): TicketState {
  if (!ticket) return call?.agentId ? 'active' : 'waiting'
  if (ticket.supervisor) return 'supervised'
  if (isOpen(ticket) && !ticket.agentId) return 'queued'
  return ticket.status.toLowerCase() as TicketState
}

/**
 * Since when a conversation waits for an agent, in seconds since the epoch. Undefined if it doesn't wait, or nobody
 * knows.
 */
export function waitingSince({ ticket, call }: ActiveConversationRecord): number | undefined {
  if (!ticket) return call?.agentId ? undefined : call?.joinTime
  return (isOpen(ticket) && !ticket.agentId && ticket.queueEnterTime) || undefined
}

/** Whether a filter by this state finds the conversation. One that is supervised may also be queued, waiting or solved. */
export function isInState(conversation: ActiveConversationRecord, state: unknown): boolean {
  const { ticket } = conversation
  if (!ticket || state === 'supervised') return stateOf(conversation) === state
  if (state === 'open') return isOpen(ticket) && ticket.agentId !== '' && !ticket.supervisor
  if (state === 'queued') return isOpen(ticket) && !ticket.agentId
  return (state === 'solved' || state === 'waiting') && ticket.status.toLowerCase() === state
}

/** The states in the order in which their conversations need somebody. */
const ranks: readonly TicketState[] = [
  'queued',
  'waiting',
  'open',
  'active',
  'supervised',
  'solved',
  'closed',
]
export const rankOf = (conversation: ActiveConversationRecord): number => ranks.indexOf(stateOf(conversation))
