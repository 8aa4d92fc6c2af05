// Filters, sorts and searches the rows of a table. The engine is a library that draws nothing. It is given its state from
// outside, and changes nothing itself.
import {
  columnFacetingFeature,
  columnFilteringFeature,
  columnVisibilityFeature,
  createFacetedRowModel,
  createFilteredRowModel,
  createSortedRowModel,
  rowSortingFeature,
  tableFeatures,
  useTable,
  type ColumnDef,
} from '@tanstack/vue-table'
import { computed, type Ref } from 'vue'
import { canSort, leavesOf, rowIdOf, textOf, type TableColumn, type TableRow } from '#ui/tables/columns.ts'
import { finderOf, textFilter } from '#ui/tables/filters/filterFunctions.ts'
import { useLiveValues, type LiveRows } from '#ui/tables/state/useLiveValues.ts'

const features = tableFeatures({
  columnFilteringFeature,
  columnFacetingFeature,
  columnVisibilityFeature,
  rowSortingFeature,
  filteredRowModel: createFilteredRowModel(),
  facetedRowModel: createFacetedRowModel(),
  sortedRowModel: createSortedRowModel(),
  columnMeta: {} as { described: TableColumn },
})

/** The engine doesn't look into records itself, so any type will do. */
type Item = Record<string, unknown>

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

/** The rows in which any column has the text; all of them without a text. */
function search<Row extends TableRow<unknown>>(
  rows: readonly Row[],
  columns: readonly TableColumn[],
  text: string,
): readonly Row[] {
  if (!text) return rows
  const hasText = finderOf(text)
  const searched = leavesOf(columns).filter(isSearched)
  const isFound = ({ original }: Row) =>
    searched.some((column) => {
      const value = column.accessorFn?.(original)
      return column.meta?.searchFn?.(value, text) ?? hasText(value)
    })
  return rows.filter(isFound)
}

export function useRowEngine({ data, columns, collator, state, manual }: EngineInput) {
  const live = useLiveValues({ data, columns, state })
  const table = useTable<typeof features, Item>({
    features,
    data: computed(() => data.value as Item[]),
    columns: computed(() =>
      columns.value.map((column) => describeToEngine(column, collator.value, live.rows)),
    ),
    state: live.state,
    manualFiltering: manual,
    manualSorting: manual,
    getRowId: rowIdOf,
  })

  // The engine could search too, but would sort the rows anew at each letter, and fill two maps for every one.
  const found = <Row extends TableRow<unknown>>(rows: readonly Row[]) =>
    manual ? rows : search(rows, columns.value, state.value.globalFilter)
  return {
    /** The rows that pass every filter and the search, sorted. */
    matches: computed<readonly TableRow<unknown>[]>(() => found(table.getRowModel().rows)),
    headerGroups: computed(() => table.getHeaderGroups()),
    /** What the rows that pass the search and the other columns' filters have in this one. */
    cellValuesOf: (column: TableColumn): unknown[] =>
      found(table.getColumn(column.id)?.getFacetedRowModel().rows ?? []).map(({ original }) =>
        column.accessorFn?.(original),
      ),
  }
}
