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
import {
  canSort,
  leavesOf,
  textOf,
  type ColumnMeta,
  type TableColumn,
  type TableRow,
} from '#ui/tables/columns.ts'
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
  metas: Map<string, ColumnMeta | undefined>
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

export function useRowEngine({ data, columns, collator, state, manual }: EngineInput) {
  /** Once for each search, not for each cell. */
  const resolveFilterValue = (text: string): Search => ({
    text,
    lowerCase: text.toLowerCase(),
    metas: new Map(leavesOf(columns.value).map(({ id, meta }) => [id, meta])),
  })
  const isFound = (row: TableRow<unknown>, columnId: string, { text, lowerCase, metas }: Search) => {
    const value = row.getValue(columnId)
    return metas.get(columnId)?.searchFn?.(value, text) ?? textOf(value).toLowerCase().includes(lowerCase)
  }
  return useTable({
    features,
    data: computed(() => data.value as Item[]),
    columns: computed(() => columns.value.map((column) => describeToEngine(column, collator.value))),
    state,
    manualFiltering: manual,
    manualSorting: manual,
    getRowId: ({ id }: Item, index: number) => (id || id === 0 ? String(id) : `row-${index}`),
    getColumnCanGlobalFilter: () => true,
    globalFilterFn: Object.assign(isFound, { resolveFilterValue }),
  })
}
