// The address of a page names the conversation that is open on it, so that a notification, a reload and the way back lead
// to the same one.
import { watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { useOmniStore } from '#ui/contactCentre/engine/omniStore.ts'
import { selectTicketById } from '#ui/contactCentre/engine/tickets/selection.ts'
import { useTicketsStore } from '#ui/contactCentre/engine/tickets/ticketsStore.ts'
import type { TicketKind } from '#ui/contactCentre/records/ticketKinds.ts'

export function useTicketAddress(kind: TicketKind): void {
  const route = useRoute()
  const router = useRouter()
  const tickets = useTicketsStore()
  const omni = useOmniStore()
  const page = route.name

  watch(
    () => omni.isLoggedIn && route.name === page && route.query.ticketId,
    (id) => typeof id === 'string' && id !== tickets.selected[kind] && selectTicketById(id),
    { immediate: true },
  )
  watch(
    () => tickets.getSelectedTicket(kind)?.id,
    (ticketId, former) => {
      if ((ticketId ?? former) && route.name === page)
        void router.replace({ query: ticketId ? { ticketId } : {} })
    },
    { immediate: true },
  )
}
