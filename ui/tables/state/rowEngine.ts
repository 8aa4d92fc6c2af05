// The headless engine, set up for our columns. It is fed from outside and changes nothing itself.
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
import { computed, type Ref } from 'vue'
import { canSort, leavesOf, rowIdOf, textOf, type TableColumn, type TableRow } from '#ui/tables/columns.ts'
import { textFilter } from '#ui/tables/filters/filterFunctions.ts'
import { useLiveValues, type LiveRows } from '#ui/tables/state/useLiveValues.ts'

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

/** The engine looks into no record itself. */
type Item = Record<string, unknown>

interface Search {
  text: string
  lowerCase: string
  searched: TableColumn[]
}

export interface EngineInput {
  data: Readonly<Ref<readonly unknown[]>>
  columns: Readonly<Ref<readonly TableColumn[]>>
  collator: Readonly<Ref<Intl.Collator>>
  state: Readonly<
    Ref<{
      columnFilters: { id: string; value: unknown }[]
      sorting: { id: string; desc: boolean }[]
      globalFilter: string
      columnVisibility: Record<string, boolean>
    }>
  >
  /** The rows are a server's page: they are neither filtered nor sorted again. */
  manual?: boolean
}

const isSearched = (column: TableColumn) => 'accessorFn' in column && (column.meta?.searchable ?? true)

/** The engine's row, with its place in the list of records. */
type EngineRow = TableRow<unknown> & { index: number }

function describeToEngine(
  column: TableColumn,
  collator: Intl.Collator,
  liveRows: LiveRows,
): ColumnDef<typeof features, Item> {
  const common = { id: column.id, meta: { described: column } }
  if (column.columns)
    return { ...common, columns: column.columns.map((inner) => describeToEngine(inner, collator, liveRows)) }
  const { compare } = collator
  const isLive = column.meta?.live
  // Reading the record is quicker than asking the engine for what it has kept.
  const valueOf = (row: TableRow<unknown>) =>
    isLive ? row.getValue(column.id) : column.accessorFn?.(row.original)
  const compareValues = (a: TableRow<unknown>, b: TableRow<unknown>) => {
    const first = valueOf(a)
    const second = valueOf(b)
    return typeof first === 'number' && typeof second === 'number'
      ? first - second
      : compare(textOf(first), textOf(second))
  }
  const sortFn = column.sortingFn?.bind(column) ?? compareValues
  const filterFn = column.filterFn?.bind(column) ?? textFilter
  const current = (row: EngineRow) => liveRows.get(column.id)?.[row.index] ?? row
  return {
    ...common,
    accessorFn: (record) => column.accessorFn?.(record),
    enableSorting: canSort(column),
    sortUndefined: false,
    sortFn: isLive ? (a, b, id) => sortFn(current(a), current(b), id) : sortFn,
    filterFn: isLive ? (row, id, value: unknown) => filterFn(current(row), id, value) : filterFn,
  }
}

export function useRowEngine({ data, columns, collator, state, manual }: EngineInput) {
  /** Once for each search, not for each cell. */
  const resolveFilterValue = (text: string): Search => ({
    text,
    lowerCase: text.toLowerCase(),
    searched: leavesOf(columns.value).filter(isSearched),
  })
  const isFound = (
    { original }: TableRow<unknown>,
    _columnId: string,
    { text, lowerCase, searched }: Search,
  ) =>
    searched.some((column) => {
      const value = column.accessorFn?.(original)
      return column.meta?.searchFn?.(value, text) ?? textOf(value).toLowerCase().includes(lowerCase)
    })
  const live = useLiveValues({ data, columns, state })
  return useTable<typeof features, Item>({
    features,
    data: computed(() => data.value as Item[]),
    columns: computed(() =>
      columns.value.map((column) => describeToEngine(column, collator.value, live.rows)),
    ),
    state: live.state,
    manualFiltering: manual,
    manualSorting: manual,
    getRowId: rowIdOf,
    // The test looks at all of a row's columns, so the engine asks for one only.
    getColumnCanGlobalFilter: ({ id }: { id: string }) => id === leavesOf(columns.value)[0]?.id,
    globalFilterFn: Object.assign(isFound, { resolveFilterValue }),
  })
}
