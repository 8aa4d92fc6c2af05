// A table's state as keys of the address, and back. Anybody can write an address, so only what the table could have written
// is taken. What belongs to an unknown column waits for it: some come only with the settings.
import { hasTexts, parseJson, parseRecord } from '#ui/foundation/checks.ts'
import { SettingsStorageService } from '#ui/foundation/settingsStorageService.ts'
import { pageFacts } from '#ui/kit/pageFacts.ts'
import { useFiltersStore, type ColumnFilter, type ColumnSort, type Pagination } from '#ui/state/tables.ts'
import {
  canHide,
  canHold,
  canSort,
  DEFAULT_PAGE_SIZE,
  leavesOf,
  pageSizeOptions,
  type TableColumn,
  type TableOptions,
} from '#ui/tables/columns.ts'
import type { Address, QueryValues } from '#ui/tables/state/address.ts'

function readFilters(
  text: string | null,
  columns: TableColumn[],
  isForServer?: boolean,
): ColumnFilter[] | undefined {
  const list = parseJson(text)
  if (!Array.isArray(list)) return undefined
  return list.flatMap((entry: unknown) => {
    if (!hasTexts(entry, 'columnId')) return []
    const { columnId, filterValue } = entry
    const column = columns.find(({ id }) => id === columnId)
    return !column || canHold(column, filterValue, isForServer) ? { columnId, filterValue } : []
  })
}

function readSort(text: string | null, columns: TableColumn[]): ColumnSort | undefined {
  const { columnId, sortDirection } = parseRecord(text) ?? {}
  if (typeof columnId !== 'string') return undefined
  const column = columns.find(({ id }) => id === columnId)
  const isDirection = sortDirection === 'asc' || sortDirection === 'desc' || sortDirection === false
  return isDirection && (!column || canSort(column)) ? { columnId, sortDirection } : undefined
}

function readVisibility(text: string | null): Record<string, boolean> | undefined {
  const sound = Object.entries(parseRecord(text) ?? {}).flatMap(([id, isShown]) =>
    typeof isShown === 'boolean' && canHide({ id }) ? [[id, isShown] as const] : [],
  )
  return sound.length > 0 ? Object.fromEntries(sound) : undefined
}

function readPagination(page: string | null, size: string | null): Pagination | undefined {
  if (!page || !size) return undefined
  const isSound = /^\d{1,9}$/.test(page) && pageSizeOptions.includes(Number(size))
  return isSound
    ? { pageIndex: Number(page), pageSize: Number(size) }
    : { pageIndex: 0, pageSize: DEFAULT_PAGE_SIZE }
}

/** Anything but a text in quotation marks is taken as it stands: `1e3` is a search, and not a number. */
function parseGlobalFilterQueryParam(text: string | null): string {
  const parsed = parseJson(text)
  return typeof parsed === 'string' ? parsed : (text ?? '')
}

/** Fills the store: the address comes first, then what the store has, then the user's settings. */
export function restoreTable(options: TableOptions<unknown>, address: Address): void {
  const { tableId, serverSideData, showPagination } = options
  const tables = useFiltersStore()
  const columns = leavesOf(options.columns)
  const key = (suffix: string) => address.read(`${tableId}_${suffix}`) ?? null
  const user = pageFacts.userId()

  const sort = !serverSideData && readSort(key('sort'), columns)
  if (sort) tables.setTableColumnSort(tableId, sort)

  // The number of the page belongs to the filters, so the address gives both or neither.
  if (!address.hasNewerFilters(tableId)) {
    const filters = readFilters(key('filters'), columns, serverSideData)
    if (filters) {
      tables.setTableFilters(tableId, [])
      tables.setTableFilters(tableId, filters)
    }
    const pagination = showPagination && readPagination(key('page'), key('pageSize'))
    if (pagination) tables.setTablePagination(tableId, pagination)
  }

  const search = parseGlobalFilterQueryParam(key('globalfilter'))
  if (search) tables.setTableGlobalFilterByTableId(tableId, search)

  const visibility =
    readVisibility(key('visibility')) ??
    tables.getColumnsVisibilityByTableId(tableId) ??
    (user && SettingsStorageService.columnVisibility(user, tableId).get())
  if (visibility) tables.setTableColumnsVisibility(tableId, visibility)

  const sizing =
    tables.getColumnsSizingByTableId(tableId) ??
    (user && SettingsStorageService.columnSizing(user, tableId).get())
  if (sizing) tables.setTableColumnsSizing(tableId, sizing)
}

export function queryOfTable(tableId: string): QueryValues {
  const tables = useFiltersStore()
  const json = (value: unknown) => (value ? JSON.stringify(value) : undefined)
  const filters = tables.getTableFiltersByTableId(tableId)
  const pagination = tables.getTablePaginationByTableId(tableId)
  const values = {
    page: pagination?.pageIndex.toString(),
    pageIndex: pagination?.pageIndex.toString(),
    pageSize: pagination?.pageSize.toString(),
    filters: json(filters?.length && filters),
    globalfilter: json(tables.getTableGlobalFilterByTableId(tableId)),
    sort: json(tables.getTableColumnSort(tableId)),
    visibility: json(tables.getColumnsVisibilityByTableId(tableId)),
  }
  return Object.fromEntries(Object.entries(values).map(([suffix, value]) => [`${tableId}_${suffix}`, value]))
}
