// Searches the contact book page by page. Only the newest request's answer counts.
import { useTimeoutFn } from '@vueuse/core'
import { onScopeDispose, ref, shallowRef, watch } from 'vue'
import type { ExternalContact } from '#ui/contacts/contacts.wire.ts'
import { ContactService } from '#ui/contacts/engine/contactService.ts'
import { logger } from '#ui/foundation/logger.ts'
import { store } from '#ui/state/store.ts'

export const PAGE_SIZE = 20

/**
 * Searches for a query. An empty one lists the whole book, undefined lists nothing. After a change, the search waits
 * for `delay` milliseconds without another one.
 */
export function useBookSearch(query: () => string | undefined, delay: number) {
  const results = shallowRef<ExternalContact[]>([])
  const [isSearching, isLoadingMore, hasMore, hasFailed] = [ref(false), ref(false), ref(false), ref(false)]
  let request = new AbortController()

  async function fetchAfter(held: ExternalContact[]): Promise<void> {
    const { signal } = request
    try {
      const asked = { filters: { search: query() }, offset: held.length, limit: PAGE_SIZE, signal }
      const { contacts, has_more } = await ContactService.getInstance().getExternalContacts(asked)
      if (signal.aborted) return
      results.value = [...new Map([...held, ...contacts].map((contact) => [contact.id, contact])).values()]
      hasMore.value = has_more
    } catch (error) {
      if (signal.aborted) return
      logger.app.warn('The search in the contact book failed', { error: String(error) })
      results.value = held
      hasMore.value = held.length > 0
      // An older PBX has no book, which is no failure.
      hasFailed.value = store.getters.contactsAPISupported
    }
    isSearching.value = isLoadingMore.value = false
  }

  const soon = useTimeoutFn(() => void fetchAfter([]), delay, { immediate: false })
  watch(
    query,
    (text, before) => {
      request.abort()
      request = new AbortController()
      soon.stop()
      isLoadingMore.value = hasFailed.value = false
      isSearching.value = text !== undefined
      if (text === undefined) [results.value, hasMore.value] = [[], false]
      else if (text === '' && before === undefined) void fetchAfter([])
      else soon.start()
    },
    { immediate: true },
  )
  onScopeDispose(() => request.abort())

  function loadMore(): void {
    if (!hasMore.value || isSearching.value || isLoadingMore.value) return
    isLoadingMore.value = true
    hasFailed.value = false
    void fetchAfter(results.value)
  }

  return { results, hasFailed, isSearching, isLoadingMore, hasMore, loadMore }
}
