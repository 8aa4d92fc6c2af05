// Tells customers of one name apart whose conversations stand on one page.
import { computed } from 'vue'
import type { Ticket } from '#ui/contactCentre/engine/tickets/ticket.ts'
import { useTicketsStore } from '#ui/contactCentre/engine/tickets/ticketsStore.ts'
import type { TicketKind } from '#ui/contactCentre/records/ticketKinds.ts'
import { computedPerItem } from '#ui/foundation/lists/computedPerItem.ts'
import { numbersAmong } from '#ui/state/directory/namesakes.ts'
import { pinia } from '#ui/state/pinia.ts'

/**
 * The name of each customer, and by what they are reached. Where nothing is known but the name, that is the
 * conversation's id, which stands above it.
 */
const reached = computedPerItem(
  ({ contactInfo: { name, number, email, facebookUserId }, id }: Ticket) => ({
    name,
    number: number || email || facebookUserId || id,
  }),
  (before, now) => before.name === now.name && before.number === now.number,
)

const numbersOn = (kind: TicketKind) =>
  computed(() =>
    numbersAmong(
      [...useTicketsStore(pinia).tickets.values()].filter((one) => one.kind === kind).map(reached),
    ),
  )
const numbers = { messaging: numbersOn('messaging'), email: numbersOn('email') }

/** What tells a customer apart from others of the same name; empty where the name alone says who it is. */
export const numberBesideCustomer = (ticket: Ticket): string => numbers[ticket.kind].value(reached(ticket))

export function distinctNameOfCustomer(ticket: Ticket): string {
  const [{ name }, number] = [ticket.contactInfo, numberBesideCustomer(ticket)]
  return number ? `${name} (${number})` : name
}
