// Who the customer of a conversation is in the contact book, and what they have written before.
import { ContactService } from '#ui/contacts/engine/contactService.ts'
import { fetchInitialTicketHistory } from '#ui/contactCentre/engine/customers/conversationHistory.ts'
import type { Ticket } from '#ui/contactCentre/engine/tickets/ticket.ts'
import { useTicketsStore } from '#ui/contactCentre/engine/tickets/ticketsStore.ts'
import { logger } from '#ui/foundation/logger.ts'

/** By ticket id: of two refreshes the later one counts, whichever is answered first. */
const latest = new Map<string, object>()

/** Never rejects. A failure leaves the customer without a contact, or without a history. */
export async function refreshCustomer(ticket: Ticket): Promise<void> {
  const own = {}
  latest.set(ticket.id, own)
  const isLatest = () => latest.get(ticket.id) === own
  const link = await fetchLink(ticket)
  if (!isLatest()) return
  Object.assign(ticket, link, { linkedContactInfo: null })
  const history = await fetchInitialTicketHistory(ticket).catch((error: unknown) => {
    logger.omni.info('No history', { ticket: ticket.id, error: String(error) })
  })
  if (!isLatest()) return
  latest.delete(ticket.id)
  ticket.customerHistory = history ?? { tickets: [], hasMore: false }
  ticket.historyInitialized = true
}

/** A record of the contact book has changed. */
export function refreshCustomersOf(contactId: string): void {
  const { tickets, voiceTickets } = useTicketsStore()
  for (const ticket of [...tickets.values(), ...voiceTickets.values()])
    if (contactId && ticket.linkedContact?.id === contactId) void refreshCustomer(ticket)
}

async function fetchLink(
  ticket: Ticket,
): Promise<Pick<Ticket, 'contactLinkSummary' | 'linkedContactDetails'>> {
  const conversation = { conversation_id: ticket.id, customer_id: ticket.linkCustomerId }
  try {
    const book = ContactService.getInstance()
    const contactLinkSummary = await book.getLink({ ...conversation, channel: ticket.channel })
    const ids = contactLinkSummary.objects.flatMap(({ contact_id }) => contact_id ?? [])
    const contacts = await Promise.all(ids.map((id) => book.getContact(id)))
    return { contactLinkSummary, linkedContactDetails: new Map(contacts.map((one) => [one.id, one])) }
  } catch (error) {
    logger.omni.info('No contact', { ticket: ticket.id, error: String(error) })
    return { contactLinkSummary: { ...conversation, objects: [] }, linkedContactDetails: new Map() }
  }
}
