// One table's view of the store, and everything that its user can change. In server mode each change asks the page once.
import { computed, ref, shallowRef } from 'vue'
import { logger } from '#ui/foundation/logger.ts'
import { SettingsStorageService } from '#ui/foundation/settingsStorageService.ts'
import { pageFacts } from '#ui/kit/pageFacts.ts'
import { useFiltersStore, type ColumnSort, type Pagination } from '#ui/state/tables.ts'
import {
  canHold,
  DEFAULT_PAGE_SIZE,
  leavesOf,
  SortingDirection,
  type TableOptions,
} from '#ui/tables/columns.ts'

export function useTableState(options: TableOptions<unknown>) {
  const { tableId } = options
  const tables = useFiltersStore()
  const leaves = computed(() => leavesOf(options.columns))

  const requests = ref(0)
  async function askServer(ask: () => unknown) {
    if (!options.serverSideData) return
    requests.value++
    try {
      await ask()
    } catch (error) {
      // The page has told its user; the table only stops waiting.
      logger.app.warn('A table got no rows', { tableId, error: String(error) })
    } finally {
      requests.value--
    }
  }
  const fetchPage = () => void askServer(() => options.fetchData?.())
  const report = (columnId: string, value: unknown) =>
    void askServer(() => options.onServerSideFiltering?.(columnId, value))

  const pagination = computed<Pagination>(
    () =>
      tables.getTablePaginationByTableId(tableId) ?? {
        pageIndex: 0,
        pageSize: options.pageSize || DEFAULT_PAGE_SIZE,
      },
  )
  function storePage(pageIndex: number, pageSize = pagination.value.pageSize) {
    if (options.showPagination) tables.setTablePagination(tableId, { pageIndex, pageSize })
  }
  function setPage(pageIndex: number, pageSize?: number) {
    storePage(pageIndex, pageSize)
    fetchPage()
  }

  /** Columns come and go; the filter of one that is gone waits for it. */
  const filters = computed(() =>
    (tables.getTableFiltersByTableId(tableId) ?? []).flatMap(({ columnId, filterValue }) => {
      const column = leaves.value.find(({ id }) => id === columnId)
      return column && canHold(column, filterValue, options.serverSideData)
        ? { column, value: filterValue }
        : []
    }),
  )
  const filterOf = (columnId: string) => filters.value.find(({ column }) => column.id === columnId)?.value
  function setFilter(columnId: string, filterValue: unknown) {
    if (filterValue === null && filterOf(columnId) === undefined) return
    tables.setTableFilters(tableId, [{ columnId, filterValue }])
    report(columnId, filterValue)
  }

  const globalFilter = computed(() => tables.getTableGlobalFilterByTableId(tableId) ?? '')
  function setSearch(text: string) {
    const before = globalFilter.value
    if (text === before) return
    tables.setTableGlobalFilterByTableId(tableId, text)
    // A server never sees blanks at the ends.
    if (options.serverSideData && text.trim() === before.trim()) return
    storePage(0)
    report('global', text)
  }

  function clearAllFilters() {
    tables.setTableFilters(tableId, [])
    const wasSearching = globalFilter.value.trim() !== ''
    setSearch('')
    // The end of a search has asked for the first page already.
    if (!wasSearching) setPage(0)
  }

  const [initial] = options.initialState?.sorting ?? []
  /** A page that asks a server keeps its sort itself. */
  const ownSort = shallowRef<ColumnSort | undefined>(
    initial && { columnId: initial.id, sortDirection: initial.desc ? 'desc' : 'asc' },
  )
  const sort = computed(
    () => (options.serverSideData ? undefined : tables.getTableColumnSort(tableId)) ?? ownSort.value,
  )
  const directionOf = (columnId: string) => sort.value?.columnId === columnId && sort.value.sortDirection
  function sortColumn(columnId: string) {
    const direction = directionOf(columnId)
    const next: ColumnSort = { columnId, sortDirection: direction ? direction === 'asc' && 'desc' : 'asc' }
    if (options.serverSideData) {
      ownSort.value = next
      storePage(0)
      report(columnId, { sorting: next.sortDirection || SortingDirection.NOT_SORTED })
    } else tables.setTableColumnSort(tableId, next)
  }

  const columnVisibility = computed(() => ({
    ...options.defaultColumnVisibility,
    ...tables.getColumnsVisibilityByTableId(tableId),
  }))
  const visibleColumns = computed(() => leaves.value.filter(({ id }) => columnVisibility.value[id] ?? true))
  function onColumnVisibilityChange(changes: Record<string, boolean>) {
    const visibility = { ...columnVisibility.value, ...changes }
    tables.setTableColumnsVisibility(tableId, visibility)
    const user = pageFacts.userId()
    if (user) SettingsStorageService.columnVisibility(user, tableId).set(visibility)
  }

  return {
    leaves,
    loadingData: computed(() => requests.value > 0),
    fetchPage,
    pagination,
    setPage,
    filters,
    filterOf,
    setFilter,
    globalFilter,
    setSearch,
    clearAllFilters,
    sort,
    directionOf,
    sortColumn,
    columnVisibility,
    visibleColumns,
    onColumnVisibilityChange,
  }
}

export type TableState = ReturnType<typeof useTableState>
