// The customer of a conversation or call of the contact centre, and the changes of their link to the contact book.
import { computed } from 'vue'
import { during } from '#ui/contacts/engine/busyFlags.ts'
import { ContactService } from '#ui/contacts/engine/contactService.ts'
import type { Customer, Linkable } from '#ui/contacts/linking/customer.ts'
import { refreshCustomer } from '#ui/contactCentre/engine/customers/customerLink.ts'
import type { Ticket } from '#ui/contactCentre/engine/tickets/ticket.ts'
import { channelOf } from '#ui/contactCentre/records/channels.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { logger } from '#ui/foundation/logger.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { useContactCenterConfigStore } from '#ui/state/contactCenterConfig.ts'
import { readableNumber } from '#ui/state/directory/phoneNumber.ts'
import { session } from '#ui/state/session/session.ts'

const changes = {
  linking: {
    send: (link) => ContactService.getInstance().linkContact(link),
    success: 'external-contacts.success-link',
    failure: 'external-contacts.failed-link',
  },
  unlinking: {
    send: (link) => ContactService.getInstance().deleteLink(link),
    success: 'external-contacts.success-unlink',
    failure: 'external-contacts.failed-unlink',
  },
} as const satisfies Record<string, { send: ContactService['linkContact']; success: string; failure: string }>

/** The customer that this gives belongs to one conversation for good. */
export function useTicketLink(ticket: Ticket) {
  const { id, channel } = ticket
  const user = session.currentUserId

  async function change(work: keyof typeof changes, contactId: string): Promise<boolean> {
    const { send, success, failure } = changes[work]
    const link = { contact_id: contactId, channel, conversation_id: id, customer_id: ticket.linkCustomerId }
    ticket.linkOperationPending = true
    try {
      await during(
        work,
        send(link).then(() => refreshCustomer(ticket)),
        id,
      )
      toast.success(t(success))
      return true
    } catch (error) {
      logger.omni.warn('The link was not changed', { ticket: id, error: String(error) })
      if (user === session.currentUserId) toast.error(t(failure))
      return false
    } finally {
      ticket.linkOperationPending = false
    }
  }

  async function link(contact: Linkable): Promise<boolean> {
    if (contact.id !== ticket.linkedContact?.id) return change('linking', contact.id)
    await refreshCustomer(ticket)
    return true
  }

  const findMatches = () => Promise.resolve(ticket.suggestedMatches)

  return computed<Customer>(() => {
    const { linkedContact, suggestedMatches, defaultCustomerInfo } = ticket
    const { name, email, number, facebookUserId, company, type } = ticket.contactInfo
    const receivedAt =
      useContactCenterConfigStore().getChannelName(ticket.endpoint) ||
      (channelOf(channel).hasPages ? '' : readableNumber(ticket.endpoint))
    return {
      id,
      person: {
        name,
        phones: [number],
        emails: [email],
        // A Facebook number tells an agent less than the name of the page to which the customer wrote.
        facebookUserId: receivedAt ? '' : facebookUserId,
        receivedAt,
        company,
        type,
        isUnknown: !linkedContact,
      },
      defaultCustomerInfo,
      isLinkable: true,
      isLinked: !!linkedContact,
      linkedContact,
      suggestedMatches: linkedContact ? [] : suggestedMatches,
      findMatches,
      link,
      unlink: async () => !!linkedContact && change('unlinking', linkedContact.id),
    }
  })
}
