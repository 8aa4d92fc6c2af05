// A contact of the book as the customer of a conversation that the contact centre doesn't know.
import { reactive } from 'vue'
import type { ExternalContact } from '#ui/contacts/contacts.wire.ts'
import { Ticket } from '#ui/contactCentre/engine/tickets/ticket.ts'
import { OmniTicketStatus } from '#ui/contactCentre/omni.wire.ts'
import type { OmniChannel } from '#ui/session/omniChannel.wire.ts'

export function ticketOfContact(contact: ExternalContact, id: string, channel: OmniChannel): Ticket {
  const ticket = new Ticket({
    ticket_id: id,
    channel,
    queue_id: '',
    endpoint: '',
    ticket_status: OmniTicketStatus.OPEN,
    creation_time: 0,
    customer_id: '',
    customer_name: '',
  })
  ticket.linkedContactInfo = contact
  return reactive<Ticket>(ticket)
}
