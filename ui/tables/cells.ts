// What columns draw their cells with.
import { h, withDirectives, type FunctionalComponent, type VNode, type VNodeChild } from 'vue'
import { vTitle } from '#ui/kit/tooltips/vTitle.ts'
import TableDataActionCell from '#ui/tables/TableDataActionCell.vue'

/** A text on one line, which shows in full on hover where it is cut. */
export const getOverflowCellElement = (text: string): VNode =>
  withDirectives(h('div', { class: 'cut' }, text), [[vTitle, text]])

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

/** Draws in a component of its own, so that a value that changes redraws its cell alone. */
export const Drawn: FunctionalComponent<{ by: () => VNodeChild }> = ({ by }) => by()
Drawn.props = ['by']
