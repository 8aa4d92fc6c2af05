// How a page describes its table: the columns, and the properties of `Table`.
import type { MaybeRefOrGetter, VNodeChild } from 'vue'
import {
  hasFormOf,
  type FilterRow,
  type FilterType,
  type NumberFilters,
  type Option,
} from '#ui/tables/filters/filterValues.ts'

export const SortingDirection = { ASC: 'asc', DESC: 'desc', NOT_SORTED: 'none' } as const
export type SortingDirection = (typeof SortingDirection)[keyof typeof SortingDirection]

export interface TableRow<Item> extends FilterRow {
  id: string
  original: Item
}

export interface ColumnMeta {
  filterType?: FilterType
  /** The title of the filter's pop-over, and the column's name where its header is no text. */
  filterTitle?: string
  filterPlaceholderText?: string
  /** Whether the options have a search field; they do unless this is false. */
  filterSearchable?: boolean
  /** The options; without any, the column's distinct values. */
  uniqueValues?: MaybeRefOrGetter<readonly Option[]>
  /** A range of days in place of one. */
  range?: boolean
  timeWithSeconds?: boolean
  numberFilterTypes?: readonly NumberFilters[]
  /** The dotted way to the number within the cell's value. */
  numberFilterPath?: string
  /** False keeps the column out of the search. */
  searchable?: boolean
  searchFn?(value: unknown, text: string): boolean
  /** The value comes from reactive data that changes while the record stays, as presence does. */
  live?: boolean
  pinned?: 'right'
}

export interface TableColumn<Item = unknown> {
  id: string
  header: string | (() => VNodeChild)
  /** What is sorted, filtered and searched. A column without it takes part in none of these. */
  accessorFn?(record: Item): unknown
  /** Without it the value shows as text. */
  cell?(record: Item, rowId: string): VNodeChild
  /** Makes this a group. */
  columns?: readonly TableColumn<Item>[]
  enableSorting?: boolean
  enableColumnFilter?: boolean
  enableResizing?: boolean
  size?: number
  minSize?: number
  maxSize?: number
  filterFn?(row: TableRow<Item>, columnId: string, filterValue: unknown): boolean
  sortingFn?(a: TableRow<Item>, b: TableRow<Item>, columnId: string): number
  meta?: ColumnMeta
}

export interface TableOptions<Item> {
  /** The key of its state in the store, the address and the user's settings. */
  tableId: string
  columns: readonly TableColumn<Item>[]
  /** Every row, or in server mode those of the page. */
  data: readonly Item[]
  serverSideData?: boolean
  /** Loads the page that the store describes. */
  fetchData?: () => unknown
  /** A filter, a sort (`{ sorting }`) or the search (column "global") has changed. The store has it already. */
  onServerSideFiltering?: (columnId: string, value: unknown) => unknown
  showPagination?: boolean
  pageSize?: number
  totalRows?: number
  initialState?: { sorting: readonly { id: string; desc: boolean }[] }
  defaultColumnVisibility?: Record<string, boolean>
}

export const pageSizeOptions = [10, 20, 50, 100]
export const DEFAULT_PAGE_SIZE = 10

/** A record without an id goes by its place in the list. */
export function rowIdOf(record: unknown, index: number): string {
  const { id } = record as { id?: string | number }
  return id || id === 0 ? String(id) : `row-${index}`
}

export const leavesOf = (columns: readonly TableColumn[]): TableColumn[] =>
  columns.flatMap((column) => (column.columns ? leavesOf(column.columns) : column))

export const canSort = (column: TableColumn): boolean =>
  'accessorFn' in column && (column.enableSorting ?? true)

export const canFilter = (column: TableColumn): boolean =>
  'accessorFn' in column && (column.enableColumnFilter ?? true)

/** Whether the column's editor could have written the filter. */
export const canHold = (column: TableColumn, filterValue: unknown, isForServer?: boolean): boolean =>
  canFilter(column) && hasFormOf(column.meta?.filterType, filterValue, isForServer)

/** These columns can't be hidden, since they say whose row it is. */
const ALWAYS_SHOWN = new Set(['name', 'callId', 'member'])

export const canHide = ({ id }: Pick<TableColumn, 'id'>): boolean => !ALWAYS_SHOWN.has(id)

export const getColumnHeaderLabel = ({ id, header, meta }: TableColumn): string =>
  typeof header === 'string' ? header : (meta?.filterTitle ?? id)

/** A record has no text: otherwise a search for "object" would find every row. */
export function textOf(value: unknown): string {
  if (typeof value === 'string') return value
  if (Array.isArray(value)) return value.map(textOf).join(', ')
  return typeof value === 'number' ? String(value) : ''
}
