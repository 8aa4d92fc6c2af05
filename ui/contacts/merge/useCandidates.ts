// Loads, page by page, the contacts that could be merged into one.
import { onScopeDispose, ref, shallowRef } from 'vue'
import { ContactType, type ExternalContact } from '#ui/contacts/contacts.wire.ts'
import { canMergeInto } from '#ui/contacts/merge/useMergeList.ts'
import { contactServiceKey, useService } from '#ui/session/rest/services.ts'

/**
 * Searches the contacts of the primary's scope, 20 at a time, and keeps those that canMergeInto
 * accepts. A load from offset 0 replaces the list and a later one adds to it, while loadMore goes
 * on from where the last page ended. Every load aborts the one before, and the end of the Vue
 * scope clears everything.
 */
const PAGE_SIZE = 20

export function useCandidates(primary: () => ExternalContact) {
  const service = useService(contactServiceKey)
  const candidates = shallowRef<readonly ExternalContact[]>([])
  const isLoading = ref(false)
  const hasFailed = ref(false)
  /** Where the next page begins. The offset also counts the contacts that were left out. */
  let next: { search: string; offset: number } | undefined
  let request: AbortController | undefined

  async function load(search: string, offset = 0): Promise<void> {
    request?.abort()
    const { signal } = (request = new AbortController())
    const { scope } = primary()
    isLoading.value = true
    hasFailed.value = false
    // A new search forgets the old place at once. When a later page fails the place stays, so
    // loadMore can ask for that page again.
    if (offset === 0) next = undefined
    const page = await service
      .getExternalContacts({
        filters: { search },
        offset,
        limit: PAGE_SIZE,
        scope: scope === ContactType.UNKNOWN ? undefined : scope,
        signal,
      })
      .catch(() => undefined)
    // An aborted request also comes out of the catch as undefined. Without this line it would
    // count as a failure and reset isLoading under the newer request.
    if (signal.aborted) return
    isLoading.value = false
    hasFailed.value = !page
    if (!page) return
    const { contacts, has_more } = page
    const found = contacts.filter((contact) => canMergeInto(primary(), contact))
    candidates.value = offset ? [...candidates.value, ...found] : found
    // If 17 of the first 20 are kept, the next page still begins at 20. An empty page ends the
    // list whatever has_more says, as its offset would never advance.
    next = has_more && contacts.length > 0 ? { search, offset: offset + contacts.length } : undefined
  }

  function loadMore(): void {
    if (next && !isLoading.value) void load(next.search, next.offset)
  }

  function clear(): void {
    request?.abort()
    next = undefined
    isLoading.value = false
    candidates.value = []
  }
  onScopeDispose(clear)

  return { candidates, isLoading, hasFailed, load, loadMore, clear }
}
