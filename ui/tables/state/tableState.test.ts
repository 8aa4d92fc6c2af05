// @vitest-environment happy-dom
// A table's state between store, address and engine, without its looks.
import '#ui/testing/store.ts'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { createApp, effectScope, nextTick, reactive, shallowReactive } from 'vue'
import { createMemoryHistory, createRouter, type Router } from 'vue-router'
import { pinia } from '#ui/state/pinia.ts'
import { useFiltersStore } from '#ui/state/tables.ts'
import type { TableColumn, TableOptions } from '#ui/tables/columns.ts'
import { numberFilter } from '#ui/tables/filters/filterFunctions.ts'
import { useAddress } from '#ui/tables/state/address.ts'
import { queryOfTable, restoreTable } from '#ui/tables/state/restore.ts'
import { useTableRows } from '#ui/tables/state/useTableRows.ts'
import { useTableState } from '#ui/tables/state/useTableState.ts'

interface Item {
  id: number
}

const tables = useFiltersStore(pinia)
const data = Array.from({ length: 35 }, (_, id) => ({ id }))
const columns: TableColumn<Item>[] = [
  { id: 'name', header: 'Name', accessorFn: ({ id }) => `Row ${id}` },
  {
    id: 'count',
    header: 'Count',
    accessorFn: ({ id }) => id,
    filterFn: numberFilter,
    meta: { filterType: 'number' },
  },
  { id: 'record', header: 'Record', accessorFn: (item) => item, enableColumnFilter: false },
]

function open(query: Record<string, string>, given: Partial<TableOptions<Item>> = {}, router?: Router) {
  history.replaceState(null, '', `/?${new URLSearchParams(query)}`)
  const options = shallowReactive<TableOptions<Item>>({
    tableId: 't',
    columns,
    data,
    showPagination: true,
    ...given,
  })
  const app = createApp({})
  if (router) app.use(router)
  const address = app.runWithContext(useAddress)
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const table = scope.run(() => {
    restoreTable(options, address)
    address.mirror(() => queryOfTable('t'))
    const state = useTableState(options)
    return { ...state, ...useTableRows(options, state), options }
  })
  if (!table) throw new Error('No table')
  return { ...table, ids: () => table.rows.value.map(({ id }) => Number(id)) }
}

/** Makes a page whose tab strip has read the address, while the table's own tab is still to be opened. */
async function arriveAt(query: Record<string, string>) {
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/', component: {} }] })
  await router.push({ path: '/', query })
  createApp({}).use(router).runWithContext(useAddress)
  return router
}

beforeEach(() => tables.$reset())

test('a filter keeps its place, 0 is a value, and an empty one removes it', () => {
  const merge = (values: object) =>
    tables.setTableFilters(
      't',
      Object.entries(values).map(([columnId, filterValue]: [string, unknown]) => ({ columnId, filterValue })),
    )
  merge({ a: ['x'], b: 'y', c: 'z' })
  merge({ d: 0, b: 'new', a: [], c: null })
  expect(tables.getTableFiltersByTableId('t')).toEqual([
    { columnId: 'b', filterValue: 'new' },
    { columnId: 'd', filterValue: 0 },
  ])
})

test('of an address only what the table could have written is taken, in place of what the store has', async () => {
  tables.setTableFilters('t', [{ columnId: 'name', filterValue: 'old' }])
  const filters = [
    { columnId: 'count', filterValue: { filterType: 1, value: 3 } },
    { columnId: 'name', filterValue: { value: 'x' } },
    { columnId: 'record', filterValue: 'x' },
    { columnId: 'unknown', filterValue: 'x' },
    null,
  ]
  const router = await arriveAt({
    t_filters: JSON.stringify(filters),
    t_visibility: '{"name":false,"count":"no","record":false}',
    t_sort: '{"columnId":"count","sortDirection":"desc"}',
    t_page: '2',
    t_pageSize: '7',
  })
  const table = open({}, {}, router)
  expect(table.ids()).toEqual([2, 1, 0])
  expect(table.visibleColumns.value.map(({ id }) => id)).toEqual(['name', 'count'])
  expect(table.pagination.value).toEqual({ pageIndex: 0, pageSize: 10 })
})

test('a filter that was set after the address came wins, and the address follows', async () => {
  const old = { t_filters: '[{"columnId":"name","filterValue":"Row 1"}]', t_page: '1', t_pageSize: '10' }
  const router = await arriveAt(old)
  tables.setTableFilters('t', [{ columnId: 'name', filterValue: 'Row 2' }])
  expect(open({}, {}, router).ids()).toEqual([2, ...Array.from({ length: 9 }, (_, at) => 20 + at)])
  await vi.waitFor(() => expect(router.currentRoute.value.query.t_filters).toContain('Row 2'))
  tables.setTablePagination('t', { pageIndex: 1, pageSize: 20 })
  tables.setTableFilters('t', [{ columnId: 'name', filterValue: 'Row 3' }])
  expect(tables.getTablePaginationByTableId('t')).toEqual({ pageIndex: 0, pageSize: 20 })
})

test('a column that comes with the settings finds its filter, sort and visibility of the address', async () => {
  const address = {
    t_filters: '[{"columnId":"count","filterValue":{"filterType":1,"value":3}}]',
    t_sort: '{"columnId":"count","sortDirection":"desc"}',
    t_visibility: '{"count":false}',
  }
  const table = open(address, { columns: columns.slice(0, 1) })
  expect(table.ids()).toHaveLength(10)
  table.options.columns = columns
  await nextTick()
  expect(table.ids()).toEqual([2, 1, 0])
  expect(table.visibleColumns.value.map(({ id }) => id)).toEqual(['name', 'record'])
})

test.each(['1e3', 'null', '"quoted"', '12345678901234567890'])(
  'a window without a router keeps the search %s',
  async (text) => {
    open({ other: 'kept' }).setSearch(text)
    await vi.waitFor(() => expect(location.search).toMatch(/^\?other=kept.*globalfilter/))
    tables.$reset()
    expect(open(Object.fromEntries(new URLSearchParams(location.search))).globalFilter.value).toBe(text)
  },
)

test('the search looks into hidden columns, but not into records', async () => {
  const table = open({}, { defaultColumnVisibility: { name: false } })
  for (const [text, ids] of [
    ['ROW 34', [34]],
    ['object', []],
  ] as const) {
    table.setSearch(text)
    await nextTick()
    expect(table.ids()).toEqual(ids)
  }
})

test('a restored page waits for its rows, and one beyond the end becomes the last', async () => {
  const table = open({ t_page: '3', t_pageSize: '10' }, { data: [] })
  await nextTick()
  table.options.data = data.slice(0, 22)
  await vi.waitFor(() => expect(table.pagination.value.pageIndex).toBe(2))
  expect(table.ids()).toEqual([20, 21])
})

test('a filter and a search lead to the first page, at the size that it has', () => {
  const table = open({})
  for (const change of [() => table.setFilter('name', 'Row'), () => table.setSearch('Row')]) {
    table.setPage(1, 20)
    change()
    expect(table.pagination.value).toEqual({ pageIndex: 0, pageSize: 20 })
  }
})

test('values that change in place are sorted and filtered again, also after they were not followed', async () => {
  const waits = reactive([5, 6, 7])
  const waited: TableColumn<Item> = {
    id: 'waited',
    header: 'Waited',
    accessorFn: ({ id }) => waits[id],
    filterFn: numberFilter,
    meta: { filterType: 'number', live: true },
  }
  const table = open({}, { columns: [waited], data: data.slice(0, 3) })
  const offered = () => table.cellValuesOf(waited)
  expect(offered()).toEqual([5, 6, 7])
  const shows = (ids: number[]) => vi.waitFor(() => expect(table.ids()).toEqual(ids))
  table.setFilter('waited', { filterType: 0, value: 5 })
  await shows([1, 2])
  waits[0] = 9
  await shows([0, 1, 2])
  expect(offered()).toEqual([9, 6, 7])
  table.setFilter('waited', null)
  await nextTick()
  waits[2] = 1
  table.sortColumn('waited')
  await shows([2, 1, 0])
  waits[1] = 0
  await shows([1, 2, 0])
  table.options.data = data.slice(0, 2).toReversed()
  await shows([1, 0])
  waits[1] = 10
  await shows([0, 1])
})

test('a server hears of each change once, and its page is left as it came', async () => {
  const heard: unknown[] = []
  const table = open(
    { t_page: '2', t_pageSize: '20', t_globalfilter: 'ann' },
    {
      serverSideData: true,
      totalRows: 99,
      fetchData: () => heard.push('fetch'),
      onServerSideFiltering: (...change) => heard.push(change),
    },
  )
  table.setSearch('ann ')
  table.setFilter('count', null)
  expect(table.pagination.value.pageIndex).toBe(2)
  for (let press = 0; press < 2; press++) table.sortColumn('count')
  await nextTick()
  expect(table.ids()).toEqual(data.map(({ id }) => id))
  table.clearAllFilters()
  table.clearAllFilters()
  expect(heard).toEqual([
    ['count', { sorting: 'asc' }],
    ['count', { sorting: 'desc' }],
    ['global', ''],
    'fetch',
  ])
  expect(table.pagination.value).toEqual({ pageIndex: 0, pageSize: 20 })
})

test('a change while the next page loads neither cancels the way there nor follows the user', async () => {
  const arriving = Promise.withResolvers<object>()
  const routes = [
    { path: '/', component: {} },
    { path: '/next', component: () => arriving.promise },
  ]
  const router = createRouter({ history: createMemoryHistory(), routes })
  await router.push('/')
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  open({}, {}, router).setSearch('row')
  const leaving = router.push('/next')
  await vi.runAllTimersAsync()
  arriving.resolve({})
  await leaving
  await vi.runAllTimersAsync()
  expect(router.currentRoute.value.fullPath).toBe('/next')
})
