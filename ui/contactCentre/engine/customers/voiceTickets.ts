// A phone call as a conversation with a customer, so that it has their contact, their history and their name.
import { saveUnfinishedNotes } from '#ui/contactCentre/engine/customers/callNotes.ts'
import { refreshCustomer } from '#ui/contactCentre/engine/customers/customerLink.ts'
import { Ticket } from '#ui/contactCentre/engine/tickets/ticket.ts'
import { useTicketsStore } from '#ui/contactCentre/engine/tickets/ticketsStore.ts'
import { OmniTicketStatus } from '#ui/contactCentre/omni.wire.ts'
import { fullNameOf } from '#ui/contacts/records/externalContact.ts'
import { IntegrationManager } from '#ui/crm/engine/integrationManager.ts'
import { useIntegrationsStore } from '#ui/crm/engine/integrationsStore.ts'
import { leaveRecords } from '#ui/crm/engine/unfinishedRecords.ts'
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'
import type { CustomerCall } from '#ui/state/engines/contactCentre.ts'

const INTERNATIONAL_NUMBER = /^\+[1-9]\d{6,14}$/

/** Makes a conversation of a call that the PBX ties to the CRMs, once for each. */
export function syncVoiceTicket(call: CustomerCall): void {
  const tickets = useTicketsStore()
  const { uid, crmCallId, connectedNum, connectedName, cdrUid } = call
  if (!uid || !crmCallId || tickets.voiceTickets.has(uid)) return
  const ticket = new Ticket({
    ticket_id: cdrUid || uid,
    assignee: '',
    queue_id: '',
    channel: OmniChannel.VOICE,
    endpoint: '',
    ticket_status: OmniTicketStatus.OPEN,
    creation_time: Math.floor(Date.now() / 1000),
    customer_id: INTERNATIONAL_NUMBER.test(connectedName) ? connectedName : connectedNum,
    customer_name: '',
    channel_user_info: { number: connectedNum },
    subject: '',
    description: '',
  })
  Object.assign(ticket, { crmCallId, callCdrUid: cdrUid, synced: true, allMessagesLoaded: true })
  const shown = tickets.addVoiceTicket(uid, ticket)
  void refreshCustomer(shown)
  void fetchCRMContactName(shown)
}

/** Keeps what is unfinished beside a call: the notes and the CRMs' panels go with its screen. */
export function keepUnfinished(callId: string): void {
  void saveUnfinishedNotes(callId)
  leaveRecords(callId)
}

export function removeVoiceTicket(callId: string): void {
  const tickets = useTicketsStore()
  const ticket = tickets.getVoiceTicketByCallId(callId)
  if (ticket) keepUnfinished(ticket.id)
  tickets.removeVoiceTicket(callId)
}

/** The customer's name, from a CRM or the contact book. */
export function callerName(callId: string): string | undefined {
  const ticket = useTicketsStore().getVoiceTicketByCallId(callId)
  const contact = ticket?.linkedContact
  return ticket?.crmContactName || (contact && fullNameOf(contact)) || undefined
}

/** Looks for the name again when the user has linked the call to another record, or to none. */
export function refreshCRMContactName(ticketId: string): void {
  const ticket = useTicketsStore().getVoiceTicketByTicketId(ticketId)
  if (ticket) void fetchCRMContactName(ticket)
}

/** The first CRM that knows exactly one record for the customer says its name. */
async function fetchCRMContactName(ticket: Ticket): Promise<void> {
  const { customerId, id, channel } = ticket
  if (!customerId) return
  const manager = IntegrationManager.getInstance()
  const answers = await Promise.all(
    useIntegrationsStore().connectedIntegrations.map((integration) =>
      manager.searchLinkableObjects(integration.id, customerId, id, channel),
    ),
  )
  const records = answers.flatMap(({ objects: [first, ...others] }) =>
    first && others.length === 0 && !first.unlinked ? [first] : [],
  )
  ticket.crmContactName = records.find(({ title }) => title)?.title ?? ''
}
