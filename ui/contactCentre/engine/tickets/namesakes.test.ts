import '#ui/testing/store.ts'
import { expect, test } from 'vitest'
import { ticketOf } from '#ui/contactCentre/engine/testing/fakeService.ts'
import { distinctNameOfCustomer } from '#ui/contactCentre/engine/tickets/namesakes.ts'
import { useTicketsStore } from '#ui/contactCentre/engine/tickets/ticketsStore.ts'

test('a number or an address tells customers of one name apart, and stands beside nobody else', () => {
  const from = (id: string, customer_name: string, number: string, email = '') =>
    ticketOf(id, { customer_name, channel_user_info: { name: '', number, email } })
  const tickets = useTicketsStore()
  tickets.setTickets([
    from('a', 'Vera', '5551'),
    from('b', 'vera', '', 'vera@kite.example'),
    // One customer with two conversations.
    from('c', 'Ada', '5553'),
    from('d', 'Ada', '5553'),
    // This conversation is on the page of mails, where Vera is alone with her name.
    { ...from('e', 'Vera', '', 'v@kite.example'), channel: 'email' },
  ])
  expect([...tickets.tickets.values()].map(distinctNameOfCustomer)).toEqual([
    'Vera (5551)',
    'vera (vera@kite.example)',
    'Ada',
    'Ada',
    'Vera',
  ])
})
