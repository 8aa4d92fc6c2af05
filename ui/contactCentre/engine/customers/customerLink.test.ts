import '#ui/testing/store.ts'
import { ticketOf } from '#ui/contactCentre/engine/testing/fakeService.ts'
import { expect, test, vi } from 'vitest'
import { refreshCustomer } from '#ui/contactCentre/engine/customers/customerLink.ts'
import { Ticket } from '#ui/contactCentre/engine/tickets/ticket.ts'
import { ContactService } from '#ui/contacts/engine/contactService.ts'

const linkTo = (contact_id: string) => ({ objects: [{ contact_id, unlinked: false }] }) as never

test('of two answers about a customer the one that was asked for last counts, however late the other comes', async () => {
  const answers: ((contact_id: string) => void)[] = []
  const book = ContactService.getInstance()
  vi.spyOn(book, 'getLink').mockImplementation(
    () => new Promise((resolve) => answers.push((contact_id) => resolve(linkTo(contact_id)))),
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

test('a contact that a colleague has deleted is no longer the customer; without an answer they stay', async () => {
  const book = ContactService.getInstance()
  const getLink = vi.spyOn(book, 'getLink').mockResolvedValue(linkTo('helga'))
  const getContact = vi.spyOn(book, 'getContact').mockResolvedValue({ id: 'helga' } as never)
  const ticket = new Ticket(ticketOf('a'))
  await refreshCustomer(ticket)
  getLink.mockRejectedValueOnce(new Error('No link'))
  await refreshCustomer(ticket)
  expect(ticket.linkedContact?.id).toBe('helga')
  getContact.mockRejectedValue(new Error('No such contact'))
  await refreshCustomer(ticket)
  expect(ticket.linkedContact).toBeNull()
})
