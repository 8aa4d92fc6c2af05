// Loads the contacts of the book that match a search text, page by page.
import { useTimeoutFn } from '@vueuse/core'
import { onScopeDispose, ref, shallowRef, watch } from 'vue'
import type { ExternalContact } from '#ui/contacts/contacts.wire.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { APIServiceLogger } from '#ui/foundation/log/apiLogger.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { contactServiceKey, useService } from '#ui/session/rest/services.ts'
import { store } from '#ui/state/store.ts'

/** The length from which a text is searched for, in characters without the blanks around it. */
export const MIN_SEARCH_LENGTH = 2
const DEFAULT_LIMIT = 10
const SEARCH_DELAY = 300

const searchIn = (text: string) => (text.trim().length < MIN_SEARCH_LENGTH ? '' : text.trim())

export function useExternalPages(filter: () => string) {
  const service = useService(contactServiceKey)
  const contacts = shallowRef<readonly ExternalContact[]>([])
  const loading = ref<'first page' | 'more'>()
  const hasMore = ref(false)
  let request: AbortController | undefined

  async function fetchExternalContacts(offset: number): Promise<void> {
    if (!store.getters.APIServicesReady || !store.getters.contactsAPISupported) return
    request?.abort()
    const { signal } = (request = new AbortController())
    loading.value = offset ? 'more' : 'first page'
    try {
      const filters = { search: searchIn(filter()) }
      const page = await service.getExternalContacts({ filters, offset, limit: DEFAULT_LIMIT, signal })
      if (signal.aborted) return
      contacts.value = [...contacts.value.slice(0, offset), ...page.contacts]
      hasMore.value = page.has_more
    } catch (error) {
      if (signal.aborted) return
      APIServiceLogger.error('Failed to load external contacts:', error)
      toast.error(t('external-contacts.merge.error-loading-contacts'))
    }
    loading.value = undefined
  }

  function handleLoadMore(): void {
    if (hasMore.value && !loading.value) void fetchExternalContacts(contacts.value.length)
  }

  const fetchFirstPage = () => void fetchExternalContacts(0)
  const { start: searchSoon } = useTimeoutFn(fetchFirstPage, SEARCH_DELAY, { immediate: false })

  watch(() => store.getters.APIServicesReady, fetchFirstPage, { immediate: true })
  watch(filter, (text, before) => {
    if (!searchIn(text) && !searchIn(before)) return
    request?.abort()
    hasMore.value = false
    searchSoon()
  })
  onScopeDispose(() => request?.abort())

  return { contacts, loading, hasMore, handleLoadMore }
}
