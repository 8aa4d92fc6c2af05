// A table's column widths: measured when it shows, changed by its user, and kept for them.
import { useElementVisibility } from '@vueuse/core'
import { computed, shallowRef, watch, type Ref } from 'vue'
import { SettingsStorageService } from '#ui/foundation/settingsStorageService.ts'
import { pageFacts } from '#ui/kit/pageFacts.ts'
import { useFiltersStore } from '#ui/state/tables.ts'
import { leavesOf, type TableColumn } from '#ui/tables/columns.ts'
import {
  canResize,
  changedWidths,
  clampWidth,
  computeHeaderMinSizes,
  isPinned,
  widthOf,
  type Widths,
} from '#ui/tables/sizing/widths.ts'

export function useColumnSizing(
  tableId: string,
  columns: Readonly<Ref<TableColumn[]>>,
  scroller: Readonly<Ref<HTMLElement | null>>,
) {
  const tables = useFiltersStore()
  const columnSizing = computed(() => tables.getColumnsSizingByTableId(tableId) ?? {})
  const headerMinSizes = shallowRef<Widths>({})

  function keep(changes: Widths) {
    if (Object.keys(changes).length === 0) return
    const widths = { ...columnSizing.value, ...changes }
    tables.setTableColumnsSizing(tableId, widths)
    const user = pageFacts.userId()
    if (user) SettingsStorageService.columnSizing(user, tableId).set(widths)
  }

  function measure() {
    if (!scroller.value?.offsetParent) return
    headerMinSizes.value = computeHeaderMinSizes(scroller.value, columns.value)
    keep(changedWidths(columnSizing.value, headerMinSizes.value, scroller.value.clientWidth))
  }
  watch([scroller, columns, useElementVisibility(scroller)], measure, { flush: 'post' })
  void document.fonts.ready.then(measure)

  const width = (column: TableColumn) => widthOf(column, columnSizing.value, headerMinSizes.value)

  /** The last column that can, which has no edge to drag, takes the room that the others leave. */
  const layout = computed(() => {
    const filler = columns.value.findLast(canResize)
    const least = (column: TableColumn) =>
      column === filler ? widthOf(column, { [column.id]: 0 }, headerMinSizes.value) : width(column)
    return {
      minWidth: `${columns.value.reduce((sum, column) => sum + least(column), 0)}px`,
      columns: columns.value.map((column) => ({
        id: column.id,
        width: column === filler ? undefined : `${width(column)}px`,
      })),
    }
  })

  /** The column that the edge of a header resizes: for a group its last. None where the header has no handle. */
  function getResizeTarget(header: TableColumn): TableColumn | undefined {
    const own = leavesOf([header])
    const at = columns.value.findLastIndex((column) => own.some(({ id }) => id === column.id))
    const [target, next] = [columns.value[at], columns.value[at + 1]]
    return target && next && canResize(target) && !isPinned(next) ? target : undefined
  }

  const resize = (column: TableColumn, to: number) =>
    keep({ [column.id]: clampWidth(column, Math.round(to), headerMinSizes.value[column.id]) })

  return { layout, width, getResizeTarget, resize }
}

export type ColumnSizing = ReturnType<typeof useColumnSizing>
