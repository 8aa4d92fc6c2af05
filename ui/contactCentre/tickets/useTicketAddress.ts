// The address of a page names the conversation that is open on it, so that a notification, a reload and the way back lead
// to the same one.
import { watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { useOmniStore } from '#ui/contactCentre/engine/omniStore.ts'
import { selectTicketById } from '#ui/contactCentre/engine/tickets/selection.ts'
import { useTicketsStore } from '#ui/contactCentre/engine/tickets/ticketsStore.ts'
import type { TicketKind } from '#ui/contactCentre/records/ticketKinds.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'

export function useTicketAddress(kind: TicketKind): void {
  const route = useRoute()
  const router = useRouter()
  const tickets = useTicketsStore()
  const omni = useOmniStore()
  const page = route.name

  const showOpenOne = (ticketId: string | undefined) =>
    void router.replace({ query: ticketId ? { ticketId } : {} })

  function open(id: string): void {
    selectTicketById(id)
    if (tickets.selected[kind] === id) return
    // The user is told, since whoever comes for one customer must not take another who shows for them.
    const agentName = tickets.getTicketById(id)?.agentName
    toast.info(
      agentName
        ? t('cc.ticket-is-assigned-to-the-other-agent', { agentName })
        : t('cc.conversation-not-yours'),
    )
    const shown = tickets.getSelectedTicket(kind)
    if (shown) showOpenOne(shown.id)
  }

  watch(
    () => omni.isLoggedIn && route.name === page && route.query.ticketId,
    (id) => typeof id === 'string' && id !== tickets.selected[kind] && open(id),
    { immediate: true },
  )
  watch(
    () => tickets.getSelectedTicket(kind)?.id,
    (ticketId, former) => {
      if ((ticketId ?? former) && route.name === page) showOpenOne(ticketId)
    },
    { immediate: true },
  )
}
