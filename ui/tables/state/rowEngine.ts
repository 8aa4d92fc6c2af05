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
import { canSort, leavesOf, textOf, type TableColumn, type TableRow } from '#ui/tables/columns.ts'
import { textFilter } from '#ui/tables/filters/filterFunctions.ts'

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

function describeToEngine(column: TableColumn, collator: Intl.Collator): ColumnDef<typeof features, Item> {
  const common = { id: column.id, meta: { described: column } }
  if (column.columns)
    return { ...common, columns: column.columns.map((inner) => describeToEngine(inner, collator)) }
  const { compare } = collator
  // Reading the record is quicker than asking the engine for what it has kept.
  const compareValues = (a: TableRow<unknown>, b: TableRow<unknown>) => {
    const first = column.accessorFn?.(a.original)
    const second = column.accessorFn?.(b.original)
    return typeof first === 'number' && typeof second === 'number'
      ? first - second
      : compare(textOf(first), textOf(second))
  }
  return {
    ...common,
    accessorFn: (record) => column.accessorFn?.(record),
    enableSorting: canSort(column),
    sortUndefined: false,
    sortFn: column.sortingFn?.bind(column) ?? compareValues,
    filterFn: column.filterFn?.bind(column) ?? textFilter,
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
  return useTable({
    features,
    data: computed(() => data.value as Item[]),
    columns: computed(() => columns.value.map((column) => describeToEngine(column, collator.value))),
    state,
    manualFiltering: manual,
    manualSorting: manual,
    getRowId: ({ id }: Item, index: number) => (id || id === 0 ? String(id) : `row-${index}`),
    // The test looks at all of a row's columns, so the engine asks for one only.
    getColumnCanGlobalFilter: ({ id }: { id: string }) => id === leavesOf(columns.value)[0]?.id,
    globalFilterFn: Object.assign(isFound, { resolveFilterValue }),
  })
}
