// What a table shows: the headless engine is fed from the state, and gives headers and rows. It changes nothing itself.
import {
  columnFacetingFeature,
  columnFilteringFeature,
  columnVisibilityFeature,
  createFacetedRowModel,
  createFacetedUniqueValues,
  createFilteredRowModel,
  createSortedRowModel,
  globalFilteringFeature,
  rowSortingFeature,
  tableFeatures,
  useTable,
  type ColumnDef,
} from '@tanstack/vue-table'
import { computed, effect, onScopeDispose, ref, watch, watchEffect } from 'vue'
import { useAppLocale } from '#ui/foundation/internationalisation.ts'
import { useFiltersStore } from '#ui/state/tables.ts'
import { canSort, textOf, type TableColumn, type TableOptions, type TableRow } from '#ui/tables/columns.ts'
import { textFilter } from '#ui/tables/filters/filterFunctions.ts'
import type { TableState } from '#ui/tables/state/useTableState.ts'

const features = tableFeatures({
  columnFilteringFeature,
  columnFacetingFeature,
  columnVisibilityFeature,
  globalFilteringFeature,
  rowSortingFeature,
  filteredRowModel: createFilteredRowModel(),
  facetedRowModel: createFacetedRowModel(),
  facetedUniqueValues: createFacetedUniqueValues(),
  sortedRowModel: createSortedRowModel(),
  columnMeta: {} as { described: TableColumn },
})

/** All that the engine's setup knows of a record. */
interface Item {
  id?: string | number
}

export interface HeaderCell {
  id: string
  column: TableColumn
  colSpan: number
  isLeaf: boolean
  isPlaceholder: boolean
}

function describeToEngine(column: TableColumn, collator: Intl.Collator): ColumnDef<typeof features, Item> {
  const common = { id: column.id, meta: { described: column } }
  if (column.columns)
    return { ...common, columns: column.columns.map((inner) => describeToEngine(inner, collator)) }
  const { compare } = collator
  const compareValues = (a: TableRow<unknown>, b: TableRow<unknown>, id: string) => {
    const first = a.getValue(id)
    const second = b.getValue(id)
    return typeof first === 'number' && typeof second === 'number'
      ? first - second
      : compare(textOf(first), textOf(second))
  }
  return {
    ...common,
    accessorFn: (record) => column.accessorFn?.(record),
    enableSorting: canSort(column),
    enableGlobalFilter: 'accessorFn' in column && (column.meta?.searchable ?? true),
    sortUndefined: false,
    sortFn: column.sortingFn?.bind(column) ?? compareValues,
    filterFn: column.filterFn?.bind(column) ?? textFilter,
  }
}

/**
 * The engine keeps cell values for as long as its list is the same. So it gets a new list when a live column that is
 * sorted or filtered by has changed, once a frame at most.
 */
function useLiveData(options: TableOptions<unknown>, { leaves, directionOf, filterOf }: TableState) {
  const followed = computed(() =>
    leaves.value.filter(({ id, meta }) => meta?.live && (directionOf(id) || filterOf(id) !== undefined)),
  )
  const values = ref('')
  let frame = 0
  const read = effect(
    () => {
      frame = 0
      values.value = followed.value
        .map((column) => options.data.map((record) => column.accessorFn?.(record)).join(';'))
        .join()
    },
    { scheduler: () => (frame ||= requestAnimationFrame(read)) },
  )
  onScopeDispose(() => cancelAnimationFrame(frame))
  return computed(() => (values.value ? [...options.data] : options.data) as Item[])
}

export function useTableRows(options: TableOptions<unknown>, state: TableState) {
  const { collator } = useAppLocale()
  const metaById = computed(() => new Map(state.leaves.value.map(({ id, meta }) => [id, meta])))
  const search = computed(() => ({
    metas: metaById.value,
    lowerCase: state.globalFilter.value.toLowerCase(),
  }))
  const columnFilters = computed(() =>
    state.filters.value.map(({ column, value }) => ({ id: column.id, value })),
  )
  const sorting = computed(() => {
    const { columnId = '', sortDirection } = state.sort.value ?? {}
    return sortDirection && metaById.value.has(columnId)
      ? [{ id: columnId, desc: sortDirection === 'desc' }]
      : []
  })

  const table = useTable({
    features,
    data: useLiveData(options, state),
    columns: computed(() => options.columns.map((column) => describeToEngine(column, collator.value))),
    state: computed(() => ({
      columnFilters: columnFilters.value,
      sorting: sorting.value,
      globalFilter: state.globalFilter.value,
      columnVisibility: state.columnVisibility.value,
    })),
    manualFiltering: options.serverSideData,
    manualSorting: options.serverSideData,
    getRowId: ({ id }: Item, index: number) => (id || id === 0 ? String(id) : `row-${index}`),
    getColumnCanGlobalFilter: () => true,
    globalFilterFn(row: TableRow<unknown>, columnId: string, text: string) {
      const { metas, lowerCase } = search.value
      const value = row.getValue(columnId)
      return metas.get(columnId)?.searchFn?.(value, text) ?? textOf(value).toLowerCase().includes(lowerCase)
    },
  })

  const headerRows = computed(() =>
    table.getHeaderGroups().map(({ headers }) =>
      headers.flatMap(({ id, column, colSpan, isPlaceholder, subHeaders }): HeaderCell[] => {
        const described = column.columnDef.meta?.described
        return described
          ? [{ id, column: described, colSpan, isPlaceholder, isLeaf: subHeaders.length === 0 }]
          : []
      }),
    ),
  )

  const tables = useFiltersStore()
  const matches = computed<readonly TableRow<unknown>[]>(() => table.getRowModel().rows)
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

  const rows = computed(() => {
    if (options.serverSideData || !options.showPagination) return matches.value
    const { pageSize } = state.pagination.value
    return matches.value.slice(pageIndex.value * pageSize, (pageIndex.value + 1) * pageSize)
  })

  const cellValuesOf = (columnId: string): unknown[] => [
    ...(table.getColumn(columnId)?.getFacetedUniqueValues().keys() ?? []),
  ]

  return { headerRows, rows, total, pageCount, pageIndex, cellValuesOf }
}
