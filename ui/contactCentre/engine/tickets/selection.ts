// Which conversation is open on each page. It follows the user, and moves by itself only when the open one has gone.
import { loadFirstPage } from '#ui/contactCentre/engine/tickets/messagePages.ts'
import { markAsSeen } from '#ui/contactCentre/engine/tickets/seenMarks.ts'
import { hasUnsentText, useTicketsStore } from '#ui/contactCentre/engine/tickets/ticketsStore.ts'
import type { TicketKind } from '#ui/contactCentre/records/ticketKinds.ts'

function open(kind: TicketKind, id: string, isUsersChoice: boolean): void {
  const tickets = useTicketsStore()
  tickets.$patch((state) => {
    state.selected[kind] = id
    state.isUsersChoice = isUsersChoice
  })
  const ticket = tickets.getTicketById(id)
  if (!ticket) return
  if (ticket.synced) markAsSeen(ticket)
  else void loadFirstPage(ticket)
}

/** What the user picks, or what an address names. One that is a colleague's, and not supervised, doesn't open. */
export function selectTicketById(id: string): void {
  const tickets = useTicketsStore()
  const ticket = tickets.getTicketById(id)
  if (!ticket || (ticket.isAssigned && !ticket.isMyTicket && !ticket.supervisor)) return
  ticket.unreadMessagesCount = 0
  if (tickets.selected[ticket.kind] !== id) open(ticket.kind, id, true)
}

/** When the open conversation is no longer the agent's. One with unsent text stays: it isn't to reach somebody else. */
export function leaveTicket(kind: TicketKind, id: string): void {
  const { selected, sections } = useTicketsStore()
  if (selected[kind] !== id || hasUnsentText(id)) return
  const next = sections[kind].assigned.find((ticket) => ticket.id !== id)
  if (next) open(kind, next.id, false)
}

/** After a login: the open conversations are read anew, and where none is open the agent's first one is. */
export function refreshSelection(): void {
  const tickets = useTicketsStore()
  for (const ticket of tickets.tickets.values()) {
    const isOpen = tickets.selected[ticket.kind] === ticket.id
    if (isOpen) void loadFirstPage(ticket)
    else ticket.synced = false
  }
  for (const kind of ['messaging', 'email'] as const)
    if (!tickets.getSelectedTicket(kind)) open(kind, tickets.sections[kind].assigned[0]?.id ?? '', false)
}
