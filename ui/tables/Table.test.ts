// @vitest-environment happy-dom
// What a mounted table, its tabs and its filters do when columns, rows and tabs come and go, and what it keeps of the widths.
import '#ui/testing/store.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { h, nextTick, shallowRef } from 'vue'
import { pinia } from '#ui/state/pinia.ts'
import { useFiltersStore } from '#ui/state/tables.ts'
import { store } from '#ui/state/store.ts'
import { CellContent } from '#ui/tables/cells.ts'
import Table from '#ui/tables/Table.vue'
import TableTabs from '#ui/tables/TableTabs.vue'
import type { TableColumn } from '#ui/tables/columns.ts'
import { checkboxFilter } from '#ui/tables/filters/filterFunctions.ts'
import NumberTimeFilter from '#ui/tables/filters/NumberTimeFilter.vue'
import { useColumnSizing } from '#ui/tables/sizing/useColumnSizing.ts'
import { drawnWidths, sumOf, widthsToKeep, type Widths } from '#ui/tables/sizing/widths.ts'
import { mount } from '#ui/testing/mount.ts'

/**
 * One store serves all tests here, so what one test filters or selects would reach the next
 * without the reset in `beforeEach`.
 */
const tables = useFiltersStore(pinia)
/**
 * Header and cells both show the id, so a test needs no other data to tell columns apart.
 */
const column = (id: string): TableColumn => ({ id, header: id, accessorFn: () => id })

/**
 * Mounts a table with a single row. `describe` puts newly made column objects in place, even for
 * the same ids, and resolves once the table has been redrawn.
 */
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
  tables.$reset()
  // Whatever waits for `document.fonts.ready` goes on at once, without real fonts.
  Object.assign(document, { fonts: { ready: Promise.resolve() } })
})

test('a cell draws no more of an endless text than anybody sees on a line', () => {
  const text = 'word '.repeat(20_000)
  // Without a `cell` function the text takes the default way, through `textOf` and
  // `getOverflowCellElement`. It has 100,000 characters, of which 1000 may arrive.
  const column = { id: 'notes', header: '', accessorFn: () => text }
  const { root } = mount(CellContent, { column, record: {}, rowId: '1' })
  expect(root.textContent).toBe(text.slice(0, 1000))
})

test('another filter leads to the top, the same columns described anew do not', async () => {
  const { root, describe } = show('name', 'state')
  await nextTick()
  // The spy comes after the first drawing, so scrolling while the table is mounted isn't counted.
  const scrollTo = vi.spyOn(root.querySelector('.scroller') ?? root, 'scrollTo')
  tables.setTableFilters('t', [{ columnId: 'state', filterValue: 's' }])
  await nextTick()
  expect(scrollTo).toHaveBeenCalledOnce()
  await describe('name', 'state')
  // The count runs on from the filter's call: still one means that the new column objects caused
  // none.
  expect(scrollTo).toHaveBeenCalledOnce()
})

test('rows that come keep off an open menu, until its own row has gone', async () => {
  const ids = shallowRef([1, 2])
  const { root } = mount(() =>
    h(Table, {
      tableId: 't',
      columns: [column('name')],
      data: ids.value.map((id) => ({ id })),
      activeDropdownRowId: '2',
      noMatchesMessage: '',
    }),
  )
  const rowsAfter = async (...others: number[]) => {
    ids.value = others
    await nextTick()
    // `aria-rowcount` includes the header row, hence the minus one.
    return Number(root.querySelector('table')?.getAttribute('aria-rowcount')) - 1
  }
  // The steps build on each other. With the menu of row 2 open, the new row 0 is held back and 2
  // rows remain; the second list lacks row 2, so all 4 of its rows show.
  expect([await rowsAfter(0, 1, 2), await rowsAfter(0, 1, 3, 4)]).toEqual([2, 4])
})

test('of two records with one id none stays when others come', async () => {
  // happy-dom computes no layout and would report a height of 0, which leaves no room for rows
  // where a table draws only those in view.
  vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get').mockReturnValue(500)
  const ids = shallowRef<number[]>([])
  // Each cell shows its record's id, so the drawn rows can be compared with the list as numbers.
  const columns = [{ ...column('name'), accessorFn: ({ id }: { id: number }) => id } as TableColumn]
  const { root } = mount(() =>
    h(Table, { tableId: 't', columns, data: ids.value.map((id) => ({ id })), noMatchesMessage: '' }),
  )
  // The first list has id 2 twice. A row left behind by the duplicate would show up as an
  // additional number after the second or third list.
  for (const next of [[1, 2, 2, 3], [2, 4, 5, 3], [6]]) {
    ids.value = next
    await nextTick()
    const rows = [...root.querySelectorAll('.table-row')]
    expect(rows.map(({ textContent }) => Number(textContent))).toEqual(next)
  }
})

test('a filter’s pop-over lasts as long as its column', async () => {
  const { root, describe } = show('name', 'state')
  root.querySelector<HTMLElement>('[data-column-id="state"] .filter')?.click()
  await describe('name', 'state')
  // The search covers the whole document, since a pop-over may be drawn outside the table's root.
  expect(document.querySelector('.filter-popover')).not.toBeNull()
  await describe('name')
  expect(document.querySelector('.filter-popover')).toBeNull()
})

test('a digit corrected in a duration leaves the cursor and the other digits in their place', async () => {
  const { root } = mount(NumberTimeFilter, {
    title: 'Waiting',
    meta: { filterType: 'time' },
    columnFilterValue: { filterType: 0, value: '12:34' },
    manual: false,
    cellValues: () => [],
  })
  const field = root.querySelector('input[type="text"], input:not([type])') as HTMLInputElement
  // Does what a browser does on a keystroke: the text and the cursor are already changed when
  // `input` fires. The result is what the editor has made of them after its update.
  const type = async (text: string, cursor: number) => {
    field.value = text
    field.setSelectionRange(cursor, cursor)
    field.dispatchEvent(new Event('input'))
    await nextTick()
    return [field.value, field.selectionStart]
  }
  // Deleting the 2 of 12:34 leaves the digits 134, regrouped as 13:4 with the cursor still behind
  // the 1. A 5 typed there gives 15:34 with the cursor behind the 5. The x is dropped, so the
  // cursor goes from 6 back to the end at 5.
  expect(await type('1:34', 1)).toEqual(['13:4', 1])
  expect(await type('153:4', 2)).toEqual(['15:34', 2])
  expect(await type('15:34x', 6)).toEqual(['15:34', 5])
})

test('a tab that comes with the settings is waited for, but leads nobody away from another', async () => {
  const tabs = shallowRef(1)
  const strip = () => mount(() => h(TableTabs, { numberOfTabs: tabs.value }, { 'tab-0': () => h('input') }))
  // Reads the tab's index from the last character of its id, which is enough for fewer than ten
  // tabs.
  const shown = (root: Element) => root.querySelector('.active')?.id.at(-1)
  // Tab 2 is chosen while the strip has only tab 0, as when a remembered choice is there before
  // the settings that bring its tab.
  tables.selectTableTab(`${store.state.activeNavigationTab}-tab`, 2)
  const { root, unmount } = strip()
  expect(shown(root)).toBe('0')
  tabs.value = 3
  await nextTick()
  expect(shown(root)).toBe('2')
  tabs.value = 1
  await nextTick()
  // With the focus in its field, tab 0 is in use. When tab 2 comes back this time, it must not
  // take over, though it is still the stored choice.
  root.querySelector('input')?.focus()
  tabs.value = 3
  await nextTick()
  expect(shown(root)).toBe('0')
  unmount()
})

test('a chip names a chosen record, also after its last row has gone', async () => {
  const agent: TableColumn<{ id: number; name: string }> = {
    id: 'agent',
    header: 'Agent',
    // The filter holds only the id 7, so the chip has to find the name in the `value` of a cell
    // with that id.
    accessorFn: ({ id, name }) => ({ id, value: name }),
    filterFn: checkboxFilter,
    meta: { filterType: 'checkbox' },
  }
  const data = shallowRef([{ id: 7, name: 'Nora' }])
  const { root } = mount(() =>
    h(Table<{ id: number; name: string }>, {
      tableId: 't',
      columns: [agent],
      data: data.value,
      noMatchesMessage: '',
    }),
  )
  tables.setTableFilters('t', [{ columnId: 'agent', filterValue: [7] }])
  // The first round keeps the row, so the name can be found. The second empties the table, and the
  // name must have been remembered.
  for (const rows of [data.value, []]) {
    data.value = rows
    await nextTick()
    expect(root.querySelector('.filter-chip')?.textContent).toContain('Agent: Nora')
  }
})

test('columns fill the room with what they have beyond their headers, and only those that can be resized', () => {
  // These are the widths that the headers need; no column is drawn narrower.
  const minimums = { name: 400, state: 100 }
  const columns = [column('name'), column('state')]
  const draw = (kept: Widths, room: number, all = columns) =>
    Object.values(drawnWidths(all, kept, minimums, {}, room))
  // In 900 both get half. In 600 half would be 300, less than the 400 of the first, so the second
  // gets the other 200. In 300 both stay at their minimum and together exceed the room.
  expect([draw({}, 900), draw({}, 600), draw({}, 300)]).toEqual([
    [450, 450],
    [400, 200],
    [400, 100],
  ])
  // The kept widths leave 200 of 900 over. Each column is 100 beyond its header, so each gets 100;
  // shares by full width would favour the first.
  expect(draw({ name: 500, state: 200 }, 900)).toEqual([600, 300])
  const actions = { ...column('actions'), size: 80, enableResizing: false }
  // The fixed column takes its `size` of 80 and ignores the kept 300. The others divide the
  // remaining 900 as before.
  expect(draw({ name: 500, state: 200, actions: 300 }, 980, [...columns, actions])).toEqual([600, 300, 80])
  // What a header needs wins over its column's maximum, and the last column takes what is left.
  expect(draw({}, 900, [{ ...column('name'), maxSize: 200 }, column('state')])).toEqual([400, 500])
})

test('no column has room beyond its contents while another one’s are cut', () => {
  const columns = ['title', 'phone', 'email', 'state'].map(column)
  const contents = { title: 300, phone: 80, email: 170, state: 100 }
  const minimums = { title: 60, phone: 80, email: 60, state: 120 }
  const draw = (room: number, kept: Widths = {}) =>
    Object.values(drawnWidths(columns, kept, minimums, contents, room))
  // Phone and email fit their contents, and state needs 120 for its header. That makes 370 and
  // leaves 230 for the title, the only one that is cut.
  expect(draw(600)).toEqual([230, 80, 170, 120])
  // Here all needs are met with 300 + 80 + 170 + 120 = 670, and the 40 left over are spread as 10
  // each.
  expect(draw(710)).toEqual([310, 90, 180, 130])
  // What the user has chosen stays, and a column that is shown later fits its contents.
  expect(draw(600, { title: 90, phone: 200, state: 140 })).toEqual([90, 200, 170, 140])
})

test('no column moves under the pointer when other rows are drawn as the columns are described anew', async () => {
  const columns = shallowRef([column('name')])
  const scroller = document.createElement('div')
  scroller.innerHTML =
    '<table><tr><th data-leaf-header="true" data-column-id="name"></th></tr><tr class="table-row"></tr></table>'
  let contents = 30
  let isUnderPointer = true
  // Without layout the header cell has no width of its own; the getter lets the test change what
  // is measured between two descriptions.
  Object.defineProperty(scroller.querySelector('th'), 'offsetWidth', { get: () => contents })
  // An element that isn't displayed has no `offsetParent`, so this one is given one to count as
  // visible.
  Object.defineProperty(scroller, 'offsetParent', { value: document.body })
  scroller.style.cssText = 'padding: 0; border: 0 solid'
  document.body.append(scroller)
  // Answers every selector alike, so the test can switch a check such as `:hover` on and off.
  Object.defineProperty(scroller, 'matches', { value: () => isUnderPointer })
  let width = () => 0
  // The composable needs a component's setup to run in, so a component that draws nothing hosts it
  // and hands out its `width`.
  mount({
    setup() {
      const sizing = useColumnSizing('t', columns, shallowRef(scroller))
      width = () => sizing.width(column('name'))
      return () => null
    },
  })
  const describe = async () => {
    columns.value = [column('name')]
    await nextTick()
    return width()
  }
  const first = await describe()
  contents = 50
  // The contents have grown from 30 to 50, but the pointer is over the table, so the width stays.
  // Once it has left, the next description adds the 20.
  expect(await describe()).toBe(first)
  isUnderPointer = false
  expect(await describe()).toBe(first + 20)
})

test('an edge moves alone, and widths from a wide window fit into a narrow one', () => {
  const columns = ['name', 'title', 'state', 'devices'].map(column)
  const minimums = { name: 100, title: 100, state: 100, devices: 100 }
  const draw = (kept: Widths, room: number) => drawnWidths(columns, kept, minimums, {}, room)
  // Stands for dragging the title's edge: the widths as drawn, with the title's replaced, are
  // turned into those to keep.
  const drag = (kept: Widths, room: number, title: number) =>
    widthsToKeep(columns, { ...draw(kept, room), title }, minimums, room)
  const wider = drag({}, 1600, 500)
  // Four columns of 400 fill 1600. The title's 100 more come from the last column alone, while
  // name and state stay.
  expect(draw(wider, 1600)).toEqual({ name: 400, title: 500, state: 400, devices: 300 })
  expect(sumOf(Object.values(draw(wider, 800)))).toBe(800)
  // Columns that the user made wider than the room are scrolled to, in a narrow window as far as in the wide one.
  const widest = drag(wider, 1600, 750)
  // Devices can't go below 100, so the widths add up to 1650, 50 more than the room. In 800 the
  // same 50 remain to be scrolled, hence 850, while a room of 2000 is filled.
  expect(draw(widest, 1600)).toEqual({ name: 400, title: 750, state: 400, devices: 100 })
  expect(sumOf(Object.values(draw(widest, 800)))).toBe(850)
  expect(sumOf(Object.values(draw(widest, 2000)))).toBe(2000)
})
