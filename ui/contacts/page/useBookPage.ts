// Loads the page of the contact book that the table shows. Only the answer to the last request counts.
import { computed, nextTick, onScopeDispose, ref, shallowRef, watch } from 'vue'
import type { ExternalContact } from '#ui/contacts/contacts.wire.ts'
import { isCreating, isUpdating } from '#ui/contacts/engine/busyFlags.ts'
import { ContactService, type ContactQuery } from '#ui/contacts/engine/contactService.ts'
import { useExternalContactsStore } from '#ui/contacts/engine/externalContacts.ts'
import { EXTERNAL_TABLE, ExternalContactColumnID as Column } from '#ui/contacts/page/ids.ts'
import { hasTexts } from '#ui/foundation/checks.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { APIServiceLogger } from '#ui/foundation/log/apiLogger.ts'
import { SettingsStorageService } from '#ui/foundation/settingsStorageService.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { session } from '#ui/state/session/session.ts'
import { store } from '#ui/state/store.ts'
import { useFiltersStore } from '#ui/state/tables.ts'
import { DEFAULT_PAGE_SIZE, SortingDirection } from '#ui/tables/columns.ts'
import { isScopeFilter } from '#ui/tables/filters/filterValues.ts'

const asDirection = (text: unknown) => Object.values(SortingDirection).find((direction) => direction === text)

export function useBookPage() {
  const tables = useFiltersStore()
  const user = session.currentUserId
  const currentPageContacts = shallowRef<ExternalContact[]>([])
  const totalContactsCount = ref(0)
  const fetchingContactData = ref(true)
  const hasFailed = ref(false)
  const nameSortDirection = ref(
    asDirection(SettingsStorageService.externalContactsNameSort(user).get()) ?? SortingDirection.ASC,
  )
  let currentRequestController: AbortController | undefined

  const firstPage = {
    pageIndex: 0,
    pageSize: SettingsStorageService.externalContactsPageSize(user).get() ?? DEFAULT_PAGE_SIZE,
  }
  const pagination = computed(() => tables.getTablePaginationByTableId(EXTERNAL_TABLE) ?? firstPage)
  watch(
    () => tables.getTablePaginationByTableId(EXTERNAL_TABLE)?.pageSize,
    (size) => size && SettingsStorageService.externalContactsPageSize(user).set(size),
  )

  function narrowing(): ContactQuery {
    const filters = tables.getTableFiltersByTableId(EXTERNAL_TABLE)
    const seenBy = filters?.find(({ columnId }) => columnId === Column.CONTACT_TYPE)?.filterValue
    const direction = nameSortDirection.value
    return {
      filters: { search: tables.getTableGlobalFilterByTableId(EXTERNAL_TABLE) },
      ...(direction !== SortingDirection.NOT_SORTED && {
        orderby: 'name',
        sort: direction === SortingDirection.ASC ? 1 : 0,
      }),
      ...(isScopeFilter(seenBy) && { scope: seenBy.scope, departmentIds: seenBy.departmentIds.map(String) }),
    }
  }

  /** Loads the page. If it is empty, as after a deletion, the one before it is loaded; if that is empty too, the first. */
  async function loadExternalContacts(signal: AbortSignal, hasSteppedBack = false): Promise<void> {
    const { pageIndex, pageSize: limit } = pagination.value
    const offset = pageIndex * limit
    const { contacts, has_more } = await ContactService.getInstance().getExternalContacts({
      ...narrowing(),
      offset,
      limit,
      signal,
    })
    signal.throwIfAborted()
    if (contacts.length === 0 && pageIndex > 0) {
      tables.setTablePagination(EXTERNAL_TABLE, {
        pageIndex: hasSteppedBack ? 0 : pageIndex - 1,
        pageSize: limit,
      })
      return loadExternalContacts(signal, true)
    }
    currentPageContacts.value = contacts
    useExternalContactsStore().setExternalContacts(contacts)
    // The server gives no total, only whether there is more.
    totalContactsCount.value = offset + contacts.length + (has_more ? limit : 0)
  }

  async function fetchData(): Promise<void> {
    currentRequestController?.abort()
    const { signal } = (currentRequestController = new AbortController())
    fetchingContactData.value = true
    hasFailed.value = false
    try {
      // The table's first showing, the start of the services and the change of tab may all ask at once. Only the last
      // request goes out.
      await nextTick()
      signal.throwIfAborted()
      if (store.getters.APIServicesReady) await loadExternalContacts(signal)
    } catch (error) {
      if (signal.aborted || !store.getters.isUserAuthenticated) return
      APIServiceLogger.error('Failed to load contacts:', error)
      hasFailed.value = store.getters.contactsAPISupported
      if (hasFailed.value) toast.error(t('external-contacts.merge.error-loading-contacts'))
    } finally {
      if (!signal.aborted) fetchingContactData.value = false
    }
  }

  /** Called when the table has stored a search or a filter and gone to the first page. The sort is stored here. */
  function handleServerSideFiltering(columnId: string, value: unknown): Promise<void> {
    if (columnId === Column.NAME) {
      nameSortDirection.value =
        asDirection(hasTexts(value, 'sorting') && value.sorting) ?? SortingDirection.NOT_SORTED
      SettingsStorageService.externalContactsNameSort(user).set(nameSortDirection.value)
    }
    return fetchData()
  }

  watch(
    () => store.getters.APIServicesReady,
    (isReady) => isReady && fetchData(),
  )
  // Saving goes on when the user leaves the form, so it may end after the table was loaded.
  watch(
    () => isCreating.value || isUpdating.value,
    (isSaving) => isSaving || fetchData(),
  )
  onScopeDispose(() => currentRequestController?.abort())

  const showLoadingSpinner = computed(
    () =>
      store.getters.contactsAPISupported && (fetchingContactData.value || !store.getters.APIServicesReady),
  )
  return {
    currentPageContacts,
    totalContactsCount,
    pagination,
    nameSortDirection,
    showLoadingSpinner,
    hasFailed,
    fetchData,
    handleServerSideFiltering,
  }
}
