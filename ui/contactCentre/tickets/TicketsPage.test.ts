// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import { expect, test, vi } from 'vitest'
import { createApp, h, nextTick, type VNode } from 'vue'
import { ticketOf } from '#ui/contactCentre/engine/testing/fakeService.ts'
import type { Ticket } from '#ui/contactCentre/engine/tickets/ticket.ts'
import { useTicketsStore } from '#ui/contactCentre/engine/tickets/ticketsStore.ts'
import TicketsPage from '#ui/contactCentre/tickets/TicketsPage.vue'

const nothing = vi.hoisted(() => ({ default: { render: () => null } }))
vi.mock('#ui/contactCentre/details/ConversationDetailsSidebar.vue', () => nothing)
vi.mock('#ui/contactCentre/tickets/MessagingLeftSidebar.vue', () => nothing)
vi.mock('vue-router', () => ({ useRoute: () => ({ query: {} }), useRouter: () => ({ replace: () => {} }) }))
vi.mock('#ui/contactCentre/engine/client/service.ts')

test('a pane that an error keeps from changing has its own customer above it', async () => {
  const tickets = useTicketsStore()
  tickets.setTickets([ticketOf('first'), ticketOf('second')])
  tickets.selected.messaging = 'first'
  let written: VNode | undefined
  const pane = ({ ticket }: { ticket: Ticket }) => (written = h({ render: () => `For ${ticket.id}` }))
  const root = document.createElement('div')
  createApp(() => h(TicketsPage, { kind: 'messaging' }, { default: pane })).mount(root)
  written!.component = null
  tickets.selected.messaging = 'second'
  await expect(nextTick()).rejects.toThrow()
  expect(root.textContent).toMatch(/ID: first.*For first/)
})
