// What a table shows of its state: the headers, the rows of its page, and how many there are.
import { computed, watch, watchEffect } from 'vue'
import { useAppLocale } from '#ui/foundation/internationalisation.ts'
import { useFiltersStore } from '#ui/state/tables.ts'
import type { TableColumn, TableOptions } from '#ui/tables/columns.ts'
import { useRowEngine } from '#ui/tables/state/rowEngine.ts'
import type { TableState } from '#ui/tables/state/useTableState.ts'

export interface HeaderCell {
  id: string
  column: TableColumn
  colSpan: number
  isLeaf: boolean
  isPlaceholder: boolean
}

export function useTableRows(
  options: TableOptions<unknown> & { activeDropdownRowId?: string },
  state: TableState,
) {
  const columnFilters = computed(() =>
    state.filters.value.map(({ column, value }) => ({ id: column.id, value })),
  )
  const sorting = computed(() => {
    const { columnId = '', sortDirection } = state.sort.value ?? {}
    return sortDirection && state.leaves.value.some(({ id }) => id === columnId)
      ? [{ id: columnId, desc: sortDirection === 'desc' }]
      : []
  })

  const { matches, headerGroups, cellValuesOf } = useRowEngine({
    data: computed(() => options.data),
    columns: computed(() => options.columns),
    collator: useAppLocale().collator,
    state: computed(() => ({
      columnFilters: columnFilters.value,
      sorting: sorting.value,
      globalFilter: state.globalFilter.value,
      columnVisibility: state.columnVisibility.value,
    })),
    manual: options.serverSideData,
  })

  const headerRows = computed(() =>
    headerGroups.value.map(({ headers }) =>
      headers.flatMap(({ id, column, colSpan, isPlaceholder, subHeaders }): HeaderCell[] => {
        const described = column.columnDef.meta?.described
        return described
          ? [{ id, column: described, colSpan, isPlaceholder, isLeaf: subHeaders.length === 0 }]
          : []
      }),
    ),
  )

  const tables = useFiltersStore()
  const total = computed(() =>
    options.serverSideData
      ? (options.totalRows ?? tables.getTotalRows(options.tableId) ?? 0)
      : matches.value.length,
  )
  if (!options.serverSideData) watchEffect(() => tables.setTotalRows(options.tableId, total.value))

  const pageCount = computed(() => Math.max(1, Math.ceil(total.value / state.pagination.value.pageSize)))
  const pageIndex = computed(() => Math.min(state.pagination.value.pageIndex, pageCount.value - 1))
  // A page beyond the end becomes the last, but not while rows are still to come.
  watch(
    () => total.value > 0 && !state.loadingData.value && pageIndex.value < state.pagination.value.pageIndex,
    (isBeyond) => isBeyond && state.setPage(pageIndex.value),
    { immediate: !options.serverSideData, flush: 'post' },
  )

  const rowsOfPage = computed(() => {
    if (options.serverSideData || !options.showPagination) return matches.value
    const { pageSize } = state.pagination.value
    return matches.value.slice(pageIndex.value * pageSize, (pageIndex.value + 1) * pageSize)
  })

  /**
   * While the menu of a row is open, the rows stay as they are: none moves beneath the menu, nor pushes its row off the page.
   */
  const rows = computed((former?: typeof rowsOfPage.value) => {
    const isOpen = ({ id }: { id: string }) => id === options.activeDropdownRowId
    return former?.some(isOpen) && matches.value.some(isOpen) ? former : rowsOfPage.value
  })

  return { headerRows, rows, total, pageCount, pageIndex, cellValuesOf }
}
