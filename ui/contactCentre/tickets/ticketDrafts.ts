// What an agent has written in a conversation with a customer and not sent, and whether the customer may see it.
import type { Ticket } from '#ui/contactCentre/engine/tickets/ticket.ts'
import { newTicketDraft, type TicketDraft } from '#ui/contactCentre/records/ticketDraft.ts'
import { drafts } from '#ui/foundation/drafts.ts'

/** The draft of a conversation, which is reactive. */
export function draftOf(ticketId: string): TicketDraft {
  const draft = drafts.tickets.get(ticketId)
  if (draft) return draft
  drafts.tickets.set(ticketId, newTicketDraft())
  return draftOf(ticketId)
}

/**
 * Who has the conversation. This changes with every hand-over: what was meant for a colleague then isn't meant for the
 * next answer.
 */
const holderOf = ({ isSupervised, agentId }: Ticket) => (isSupervised ? 'supervised' : agentId)

/**
 * Whether the draft is for colleagues alone. A supervisor can only whisper; for whoever has the conversation, the
 * text's own mark counts.
 */
export function isPrivate(ticket: Ticket): boolean {
  const draft = draftOf(ticket.id)
  const hasContent = draft.text !== '' || draft.files.length > 0
  return ticket.isSupervised || (draft.isPrivate && (hasContent || draft.markedUnder === holderOf(ticket)))
}

export function markPrivate(ticket: Ticket, value: boolean): void {
  Object.assign(draftOf(ticket.id), { isPrivate: value, markedUnder: value ? holderOf(ticket) : '' })
}
