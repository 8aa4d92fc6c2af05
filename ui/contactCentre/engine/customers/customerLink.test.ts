import '#ui/testing/store.ts'
import { ticketOf } from '#ui/contactCentre/engine/testing/fakeService.ts'
import { expect, test, vi } from 'vitest'
import { refreshCustomer } from '#ui/contactCentre/engine/customers/customerLink.ts'
import { Ticket } from '#ui/contactCentre/engine/tickets/ticket.ts'
import { ContactService } from '#ui/contacts/engine/contactService.ts'

test('of two answers about a customer the one that was asked for last counts, however late the other comes', async () => {
  const answers: ((contact_id: string) => void)[] = []
  const book = ContactService.getInstance()
  vi.spyOn(book, 'getLink').mockImplementation(
    () =>
      new Promise((resolve) =>
        answers.push((contact_id) => resolve({ objects: [{ contact_id, unlinked: false }] } as never)),
      ),
  )
  vi.spyOn(book, 'getContact').mockImplementation((id) => Promise.resolve({ id } as never))
  const ticket = new Ticket(ticketOf('a'))
  const refreshes = [refreshCustomer(ticket), refreshCustomer(ticket)]
  answers[1]?.('the right one')
  await refreshes[1]
  answers[0]?.('the former one')
  await refreshes[0]
  expect(ticket.linkedContact?.id).toBe('the right one')
})
