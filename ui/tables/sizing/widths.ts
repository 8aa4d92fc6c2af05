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

export function widthOf(column: TableColumn, widths: Widths, minimums: Widths): number {
  const { id, size, minSize = DEFAULT_COLUMN_MIN_SIZE } = column
  if (!canResize(column) && size) return size
  return clampWidth(column, widths[id] ?? size ?? 0, Math.max(minSize, minimums[id] ?? 0))
}

const sumOf = (numbers: readonly number[]) => numbers.reduce((sum, number) => sum + number, 0)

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

export function computeHeaderMinSizes(table: HTMLElement, columns: readonly TableColumn[]): Widths {
  const minimums: Widths = {}
  for (const cell of table.querySelectorAll<HTMLElement>('[data-leaf-header="true"]')) {
    const column = columns.find(({ id }) => id === cell.dataset.columnId)
    if (column) minimums[column.id] = Math.max(neededBy(cell), column.minSize ?? 0)
  }
  // What a group's header needs beyond its columns is the last one's.
  let end = 0
  for (const cell of table.querySelectorAll<HTMLTableCellElement>('tr:first-child > .table-header')) {
    const group = columns.slice(end, (end += cell.colSpan)).map(({ id }) => minimums[id] ?? 0)
    const last = columns[end - 1]
    if (last) minimums[last.id] = (group.at(-1) ?? 0) + Math.max(0, neededBy(cell) - sumOf(group))
  }
  return minimums
}

/**
 * A table without widths shares its room evenly; otherwise only what is too narrow changes. Where all columns were in view
 * they stay so: what a header needs beyond its width the others give, as far as they have more than they need.
 */
export function changedWidths(widths: Widths, minimums: Widths, room: number): Widths {
  const needs = Object.entries(minimums)
  const even = Object.keys(widths).length === 0 ? Math.floor(room / needs.length) : 0
  const before = needs.map(([id]) => widths[id] ?? even)
  const wanted = needs.map(([, minimum], at) => Math.max(minimum, before[at] ?? 0))
  const tooWide = sumOf(before) <= room ? Math.max(0, sumOf(wanted) - room) : 0
  const spare = sumOf(wanted) - sumOf(Object.values(minimums))
  const kept = tooWide < spare ? 1 - tooWide / spare : 0
  const changed = needs.map(([id, minimum], at): [string, number] => [
    id,
    tooWide > 0 ? Math.floor(minimum + ((wanted[at] ?? 0) - minimum) * kept) : (wanted[at] ?? 0),
  ])
  return Object.fromEntries(changed.filter(([id, width]) => width !== widths[id]))
}
