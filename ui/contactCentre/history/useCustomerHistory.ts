// The customer's former conversations as a list shows them: page by page, and those that a search finds. It belongs to one
// conversation for good.
import { computed, onScopeDispose, reactive, ref, shallowRef, watch, type Ref } from 'vue'
import {
  fetchHistory,
  loadHistory,
  selectHistoryTicket,
} from '#ui/contactCentre/engine/customers/conversationHistory.ts'
import type { Ticket } from '#ui/contactCentre/engine/tickets/ticket.ts'
import { queueNameOf } from '#ui/contactCentre/history/entryNames.ts'
import {
  ConversationHistoryLoadMode,
  joinHistory,
  type HistoryPage,
  type HistoryTicket,
} from '#ui/contactCentre/records/historyTicket.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { logger } from '#ui/foundation/logger.ts'
import { toast } from '#ui/kit/feedback/toast.ts'

const { LOAD_MORE, REFRESH, SEARCH } = ConversationHistoryLoadMode

export type CustomerHistory = ReturnType<typeof useCustomerHistory>

export function useCustomerHistory(ticket: Ticket, search: Readonly<Ref<string>>) {
  /** What the contact book has found. It can search among a contact's conversations; all others are searched here. */
  const found = shallowRef<HistoryPage>()
  const page = computed(() => found.value ?? ticket.customerHistory)
  const running = ref<typeof LOAD_MORE | typeof REFRESH | typeof SEARCH>()
  let request = new AbortController()

  const entries = computed(() => {
    const others = page.value.tickets.filter(({ ticketId }) => ticketId !== ticket.id)
    const text = search.value.trim().toLowerCase()
    if (!text || running.value === SEARCH) return others
    const has = (value: string) => value.toLowerCase().includes(text)
    return others.filter((entry) => [entry.ticketId, entry.subject, queueNameOf(entry)].some(has))
  })

  function stop(): void {
    request.abort()
    running.value = undefined
  }
  onScopeDispose(stop)

  async function load(mode: NonNullable<typeof running.value>): Promise<void> {
    stop()
    const { signal } = (request = new AbortController())
    running.value = mode
    const held = page.value
    const isSearch = mode === SEARCH || found.value !== undefined
    try {
      const next = await fetchHistory(ticket, {
        mode,
        signal,
        from: { [LOAD_MORE]: held.tickets.at(-1), [REFRESH]: held.tickets[0], [SEARCH]: undefined }[mode],
        ...(isSearch && { search: search.value.trim() }),
        // A search asks for as many entries as the user saw before.
        ...(mode === SEARCH && { limit: ticket.customerHistory.tickets.length || undefined }),
      })
      if (signal.aborted) return
      // Another list may have taken its place meanwhile.
      if (isSearch) found.value = joinHistory(held, next, mode)
      else if (held === page.value) ticket.customerHistory = joinHistory(held, next, mode)
    } catch (error) {
      if (signal.aborted) return
      logger.omni.warn('No history', { mode, error: String(error) })
      toast.error(t('cc.failed-to-load-history'))
    }
    running.value = undefined
  }

  watch([search, () => ticket.linkedContact?.id], ([text, contactId]) => {
    if (text.trim() && contactId) void load(SEARCH)
    else {
      stop()
      found.value = undefined
    }
  })

  async function refresh(): Promise<void> {
    if (found.value) await load(SEARCH)
    else if (ticket.customerHistory.tickets.length > 0) await load(REFRESH)
    else await loadHistory(ticket)
  }

  return reactive({
    entries,
    hasMore: computed(() => page.value.hasMore),
    isEmpty: computed(() => ticket.customerHistory.tickets.length === 0),
    status: computed(() => ticket.historyStatus),
    openedId: computed(() => ticket.selectedHistoryTicket?.ticketId),
    running,
    search,
    loadMore: () => load(LOAD_MORE),
    refresh,
    open: (entry: HistoryTicket) => selectHistoryTicket(ticket, entry),
  })
}
