// @vitest-environment happy-dom
// What a mounted table does when its page describes the columns anew, and what it keeps of their widths.
import '#ui/testing/store.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { h, nextTick, shallowRef } from 'vue'
import { pinia } from '#ui/state/pinia.ts'
import { useFiltersStore } from '#ui/state/tables.ts'
import Table from '#ui/tables/Table.vue'
import type { TableColumn } from '#ui/tables/columns.ts'
import { changedWidths, widthOf } from '#ui/tables/sizing/widths.ts'
import { mount } from '#ui/testing/mount.ts'

const tables = useFiltersStore(pinia)
const column = (id: string): TableColumn => ({ id, header: id, accessorFn: () => id })

function show(...ids: string[]) {
  const columns = shallowRef(ids.map(column))
  const { root } = mount(() =>
    h(Table, { tableId: 't', columns: columns.value, data: [{ id: 1 }], noMatchesMessage: '' }),
  )
  const describe = (...others: string[]) => {
    columns.value = others.map(column)
    return nextTick()
  }
  return { root, describe }
}

beforeEach(() => {
  tables.clearState()
  Object.assign(document, { fonts: { ready: Promise.resolve() } })
})

test('another filter leads to the top, the same columns described anew do not', async () => {
  const { root, describe } = show('name', 'state')
  await nextTick()
  const scrollTo = vi.spyOn(root.querySelector('.scroller') ?? root, 'scrollTo')
  tables.setTableFilters('t', [{ columnId: 'state', filterValue: 's' }])
  await nextTick()
  expect(scrollTo).toHaveBeenCalledOnce()
  await describe('name', 'state')
  expect(scrollTo).toHaveBeenCalledOnce()
})

test('a filter’s pop-over lasts as long as its column', async () => {
  const { root, describe } = show('name', 'state')
  root.querySelector<HTMLElement>('[data-column-id="state"] .filter')?.click()
  await describe('name', 'state')
  expect(document.querySelector('.filter-popover')).not.toBeNull()
  await describe('name')
  expect(document.querySelector('.filter-popover')).toBeNull()
})

test('the first widths are even, later only narrow ones grow, and the header wins over the maximum', () => {
  const minimums = { name: 400, state: 100 }
  expect(changedWidths({}, minimums, 600)).toEqual({ name: 400, state: 300 })
  expect(changedWidths({ name: 500, state: 80 }, minimums, 600)).toEqual({ state: 100 })
  expect(widthOf({ ...column('name'), maxSize: 200 }, { name: 900 }, minimums)).toBe(400)
  expect(widthOf({ ...column('name'), size: 80, enableResizing: false }, { name: 900 }, minimums)).toBe(80)
})
