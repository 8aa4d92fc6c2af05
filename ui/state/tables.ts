// The live state of every data table, by its id. It outlasts the tables.
import { defineStore } from 'pinia'

export interface ColumnFilter {
  columnId: string
  filterValue: unknown
}

export interface Pagination {
  /** From 0. */
  pageIndex: number
  pageSize: number
}

export interface ColumnSort {
  columnId: string
  /** False once the column is no longer sorted. */
  sortDirection: 'asc' | 'desc' | false
}

type ById<Value> = Partial<Record<string, Value>>

const defaults = () => ({
  tableFilters: {} as ById<ColumnFilter[]>,
  tablePagination: {} as ById<Pagination>,
  tableGlobalFilter: {} as ById<string>,
  /** A column that isn't named is shown. */
  tableColumnsVisibility: {} as ById<Record<string, boolean>>,
  /** In pixels. */
  tableColumnsSizing: {} as ById<Record<string, number>>,
  tableColumnSort: {} as ById<ColumnSort>,
  totalRows: {} as ById<number>,
  /** By the key of the tab strip. */
  lastActiveTabs: {} as ById<number>,
})

/** Whether a filter has no value. 0, false and a record are values. */
const isEmpty = (value: unknown) => (Array.isArray(value) ? value.length === 0 : (value ?? '') === '')

export const useFiltersStore = defineStore('filters', {
  ends: 'user',
  state: defaults,
  getters: {
    getTableFiltersByTableId: (state) => (tableId: string) => state.tableFilters[tableId],
    getTablePaginationByTableId: (state) => (tableId: string) => state.tablePagination[tableId],
    getTableGlobalFilterByTableId: (state) => (tableId: string) => state.tableGlobalFilter[tableId],
    getColumnsVisibilityByTableId: (state) => (tableId: string) => state.tableColumnsVisibility[tableId],
    getColumnsSizingByTableId: (state) => (tableId: string) => state.tableColumnsSizing[tableId],
    getTableColumnSort: (state) => (tableId: string) => state.tableColumnSort[tableId],
    getTotalRows: (state) => (tableId: string) => state.totalRows[tableId],
    getTableTabLastActive: (state) => (key: string) => state.lastActiveTabs[key],
  },
  actions: {
    /** Merges: a column keeps its place, an empty value removes it, and an empty list removes all. The first page follows. */
    setTableFilters(tableId: string, newFilters: readonly ColumnFilter[]) {
      const kept = newFilters.length > 0 ? (this.tableFilters[tableId] ?? []) : []
      const byColumn = new Map([...kept, ...newFilters].map((filter) => [filter.columnId, filter]))
      this.tableFilters[tableId] = [...byColumn.values()].filter(({ filterValue }) => !isEmpty(filterValue))
      const pagination = this.tablePagination[tableId]
      if (pagination) this.setTablePagination(tableId, { ...pagination, pageIndex: 0 })
    },
    setTablePagination(tableId: string, pagination: Pagination) {
      this.tablePagination[tableId] = pagination
    },
    setTableGlobalFilterByTableId(tableId: string, text: string) {
      this.tableGlobalFilter[tableId] = text
    },
    setTableColumnsVisibility(tableId: string, columns: Record<string, boolean>) {
      this.tableColumnsVisibility[tableId] = columns
    },
    setTableColumnsSizing(tableId: string, sizing: Record<string, number>) {
      this.tableColumnsSizing[tableId] = sizing
    },
    setTableColumnSort(tableId: string, sort: ColumnSort) {
      this.tableColumnSort[tableId] = sort
    },
    setTotalRows(tableId: string, total: number) {
      this.totalRows[tableId] = total
    },
    selectTableTab(key: string, tab: number) {
      this.lastActiveTabs[key] = tab
    },
  },
})
