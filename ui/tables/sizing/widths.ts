// How wide columns are, in pixels: at least what their headers need.
import type { TableColumn } from '#ui/tables/columns.ts'

export type Widths = Record<string, number>

const DEFAULT_COLUMN_MIN_SIZE = 60
export const DEFAULT_COLUMN_MAX_SIZE = 800
const UNMEASURED_MIN_SIZE = 120
const HEADER_ACTIONS_RIGHT_GUTTER_PX = 4
const HEADER_PADDING_HORIZONTAL_PX = 16
/** With the page's margin. */
const FIRST_HEADER_PADDING_HORIZONTAL_PX = 24
const HEADER_MIN_SAFETY_BUFFER_PX = 1

export const canResize = ({ enableResizing }: TableColumn): boolean => enableResizing ?? true
export const isPinned = (column?: TableColumn): boolean => column?.meta?.pinned === 'right'

/** The minimum wins over the maximum. */
export const clampWidth = (column: TableColumn, width: number, minimum = UNMEASURED_MIN_SIZE): number =>
  Math.max(minimum, Math.min(width, column.maxSize ?? DEFAULT_COLUMN_MAX_SIZE))

/** The least width that a column needs. Where it can't be resized, it is the exact one. */
export function neededWidth(column: TableColumn, minimums: Widths): number {
  const { id, size, minSize = DEFAULT_COLUMN_MIN_SIZE } = column
  return !canResize(column) && size ? size : (minimums[id] ?? minSize)
}

export const sumOf = (numbers: readonly number[]): number => numbers.reduce((sum, number) => sum + number, 0)

/** The room that a header takes. */
function neededBy(header: Element): number {
  // The text is never wider than it needs, and where it is cut it scrolls by the rest.
  const text = header.querySelector('.header-text')?.scrollWidth ?? 0
  const actions = header.querySelector('.header-actions')
  const beside = actions ? actions.scrollWidth + HEADER_ACTIONS_RIGHT_GUTTER_PX : 0
  const padding = header.previousElementSibling
    ? HEADER_PADDING_HORIZONTAL_PX
    : FIRST_HEADER_PADDING_HORIZONTAL_PX
  return text + beside + padding + HEADER_MIN_SAFETY_BUFFER_PX
}

const leafHeaders = (table: HTMLElement) => [
  ...table.querySelectorAll<HTMLElement>('[data-leaf-header="true"]'),
]

/** What the columns need to cut nothing in the rows that are drawn. They only grow, so that shorter texts move no column. */
export function growWithContents(former: Widths, scroller: HTMLElement): Widths {
  const table = scroller.querySelector('table')
  if (!table?.querySelector('.table-row')) return former
  const { scrollLeft } = scroller
  table.classList.add('uncut')
  const sizes = { ...former }
  for (const { dataset, offsetWidth } of leafHeaders(table)) {
    const { columnId = '' } = dataset
    const size = Math.min(offsetWidth + 1, DEFAULT_COLUMN_MAX_SIZE)
    sizes[columnId] = Math.max(size, former[columnId] ?? 0)
  }
  table.classList.remove('uncut')
  scroller.scrollLeft = scrollLeft
  return sizes
}

/**
 * The least width of a column, or less where its contents need less, so that other columns get the room. Contents that may
 * change while they show keep it.
 */
function minSizeOf({ id, meta, minSize = DEFAULT_COLUMN_MIN_SIZE }: TableColumn, contents: Widths): number {
  return meta?.live ? minSize : Math.min(minSize, contents[id] ?? minSize)
}

export function computeHeaderMinSizes(
  table: HTMLElement,
  columns: readonly TableColumn[],
  contents: Widths,
): Widths {
  const minimums: Widths = {}
  for (const cell of leafHeaders(table)) {
    const column = columns.find(({ id }) => id === cell.dataset.columnId)
    if (column) minimums[column.id] = Math.max(neededBy(cell), minSizeOf(column, contents))
  }
  // What a group's header needs beyond its columns is added to the last of them.
  let end = 0
  for (const cell of table.querySelectorAll<HTMLTableCellElement>('tr:first-child > .table-header')) {
    const group = columns.slice(end, (end += cell.colSpan)).map(({ id }) => minimums[id] ?? 0)
    const last = columns[end - 1]
    if (last) minimums[last.id] = (group.at(-1) ?? 0) + Math.max(0, neededBy(cell) - sumOf(group))
  }
  return minimums
}

/** The last column that can be resized has no edge to drag: it takes what the others leave. */
function fillRoom(columns: readonly TableColumn[], widths: Widths, minimums: Widths, room: number): Widths {
  const last = columns.findLast(canResize)
  if (!last) return widths
  const others = sumOf(Object.values({ ...widths, [last.id]: 0 }))
  return { ...widths, [last.id]: Math.max(neededWidth(last, minimums), room - others) }
}

/** Under this key stands beside the kept widths how far the table went beyond its room. */
const BEYOND = ''

/** The width that no column may exceed where not all get what they want. That way, only a few are cut. */
function levelOf(parts: readonly { need: number; wanted: number }[], room: number): number {
  const widthAt = (level: number) =>
    sumOf(parts.map(({ need, wanted }) => Math.max(need, Math.min(wanted, level))))
  let [low, high] = [0, DEFAULT_COLUMN_MAX_SIZE]
  while (low < high) {
    const level = Math.ceil((low + high) / 2)
    if (widthAt(level) > room) high = level - 1
    else low = level
  }
  return low
}

/**
 * The columns fill the room: first with what their contents need, until the user has changed a width. Those that can be resized
 * share what is left. In less room they give of what they have beyond their needs, so that widths from a wide window make nobody
 * scroll in a narrow one, or no further than there.
 */
export function drawnWidths(
  columns: readonly TableColumn[],
  kept: Widths,
  minimums: Widths,
  contents: Widths,
  room: number,
): Widths {
  const isNew = Object.keys(kept).length === 0
  const even = isNew ? room / columns.length : 0
  const wishes = columns.map((column) => {
    const { id, size = even } = column
    const need = neededWidth(column, minimums)
    return { column, need, wanted: canResize(column) ? (kept[id] ?? contents[id] ?? size) : need }
  })
  const level = isNew ? levelOf(wishes, room) : Infinity
  const parts = wishes.map((wish) => ({
    ...wish,
    spare: Math.max(0, Math.min(wish.wanted, level) - wish.need),
  }))
  const [needed, spare] = [sumOf(parts.map(({ need }) => need)), sumOf(parts.map((part) => part.spare))]
  const beyond = kept[BEYOND] ?? (isNew ? 0 : Infinity)
  const whole = Math.max(room, Math.min(needed + spare, room + beyond))
  const left = Math.max(0, whole - needed)
  const share = spare > left ? left / spare : 1
  const more = Math.max(0, left - spare) / columns.filter(canResize).length
  const drawn = parts.map(({ column, need, spare: own }): [string, number] => [
    column.id,
    canResize(column) ? clampWidth(column, Math.floor(need + own * share + more), need) : need,
  ])
  return fillRoom(columns, Object.fromEntries(drawn), minimums, whole)
}

/** What to keep when one of the drawn widths has changed: of the others only the last gives way. */
export function widthsToKeep(
  columns: readonly TableColumn[],
  changed: Widths,
  minimums: Widths,
  room: number,
): Widths {
  const widths = fillRoom(columns, changed, minimums, room)
  return { ...widths, [BEYOND]: Math.max(0, sumOf(Object.values(widths)) - room) }
}
