// A table's column widths: they fill its room, and what its user changes is kept for them.
import { useElementSize } from '@vueuse/core'
import { computed, ref, shallowRef, watch, type Ref } from 'vue'
import { SettingsStorageService } from '#ui/foundation/settingsStorageService.ts'
import { pageFacts } from '#ui/kit/pageFacts.ts'
import { useFiltersStore } from '#ui/state/tables.ts'
import { leavesOf, type TableColumn } from '#ui/tables/columns.ts'
import {
  canResize,
  clampWidth,
  computeHeaderMinSizes,
  drawnWidths,
  growWithContents,
  isPinned,
  sumOf,
  widthsToKeep,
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
  const contentSizes = shallowRef<Widths>({})

  const { width: exactRoom } = useElementSize(scroller)
  const room = computed(() => Math.floor(exactRoom.value))
  const isVisible = computed(() => room.value > 0)

  function measure() {
    if (!scroller.value?.offsetParent) return
    const sizes = growWithContents(contentSizes.value, scroller.value)
    // No column moves under the pointer once it has its width.
    contentSizes.value = scroller.value.matches(':hover') ? { ...sizes, ...contentSizes.value } : sizes
    headerMinSizes.value = computeHeaderMinSizes(scroller.value, columns.value, contentSizes.value)
  }
  /** Counts how often something has come that may need other widths: rows, or the font. */
  const arrivals = ref(0)
  const fitContents = () => arrivals.value++
  // Measuring lays the table out twice, so it is done once for all that comes with the first drawing.
  watch([scroller, columns, isVisible, arrivals], measure, { flush: 'post' })
  if (document.fonts.status !== 'loaded') void document.fonts.ready.then(fitContents)

  const widths = computed(() =>
    drawnWidths(columns.value, columnSizing.value, headerMinSizes.value, contentSizes.value, room.value),
  )
  const width = ({ id }: TableColumn): number => widths.value[id] ?? 0
  const minWidth = computed(() => sumOf(Object.values(widths.value)))

  /** The column that the edge of a header resizes: for a group its last. None where the header has no handle. */
  function getResizeTarget(header: TableColumn): TableColumn | undefined {
    const own = leavesOf([header])
    const at = columns.value.findLastIndex((column) => own.some(({ id }) => id === column.id))
    const [target, next] = [columns.value[at], columns.value[at + 1]]
    const hasEdge = next && !isPinned(next) && target !== columns.value.findLast(canResize)
    return target && hasEdge && canResize(target) ? target : undefined
  }

  function resize(column: TableColumn, to: number) {
    const wanted = clampWidth(column, Math.round(to), headerMinSizes.value[column.id])
    if (wanted === width(column)) return
    const changed = { ...widths.value, [column.id]: wanted }
    const kept = {
      ...columnSizing.value,
      ...widthsToKeep(columns.value, changed, headerMinSizes.value, room.value),
    }
    tables.setTableColumnsSizing(tableId, kept)
    const user = pageFacts.userId()
    if (user) SettingsStorageService.columnSizing(user, tableId).set(kept)
  }

  return { width, minWidth, getResizeTarget, resize, fitContents }
}

export type ColumnSizing = ReturnType<typeof useColumnSizing>
