// What columns draw their cells with.
import { h, withDirectives, type FunctionalComponent, type VNode, type VNodeChild } from 'vue'
import { lineOrEmpty } from '#ui/foundation/checks.ts'
import { vTitle } from '#ui/kit/tooltips/vTitle.ts'
import TableDataActionCell from '#ui/tables/TableDataActionCell.vue'
import { textOf, type TableColumn } from '#ui/tables/columns.ts'

/** A text on one line, which shows in full on hover where it is cut. */
export function getOverflowCellElement(text: string): VNode {
  const line = lineOrEmpty(text)
  return withDirectives(h('div', { class: 'cut' }, line), [[vTitle, line]])
}

/** A cell with room for buttons, which show on demand, and for a warning. */
export const getCellElement = (
  content: () => VNodeChild,
  {
    button,
    ...props
  }: {
    button?: () => VNodeChild
    showButton?: boolean
    warning?: { visible: boolean; message: string }
  } = {},
): VNode => h(TableDataActionCell, props, { default: content, button })

/**
 * The content of a cell is a component of its own: a value that changes redraws its cell alone, and a row that moves redraws
 * none.
 */
export const CellContent: FunctionalComponent<{ column: TableColumn; record: unknown; rowId: string }> = ({
  column,
  record,
  rowId,
}) => (column.cell ? column.cell(record, rowId) : getOverflowCellElement(textOf(column.accessorFn?.(record))))
CellContent.props = ['column', 'record', 'rowId']
