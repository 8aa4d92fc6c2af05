// The conversations with customers: what their agent hasn't read, and those that wait for any agent.
import type { TicketKind } from '#ui/contactCentre/records/ticketKinds.ts'
import type { UnreadKind } from '#ui/shell/unread/unreadKinds.ts'
import { engine } from '#ui/state/engines/engines.ts'
import { NavigationTab } from '#ui/state/values.ts'

const unread = (tab: NavigationTab, kind: TicketKind): UnreadKind => ({
  tab,
  count: () => engine('contactCentre').unread(kind).own,
  waiting: () => engine('contactCentre').unread(kind).unassigned,
  // The user menu doesn't list these conversations, since their own pages do, one click away.
  entries: () => [],
})

export const unreadTickets: readonly UnreadKind[] = [
  unread(NavigationTab.MESSAGING, 'messaging'),
  unread(NavigationTab.EMAIL, 'email'),
]
