// Follows the columns whose values change while the records stay, as far as rows are sorted or filtered by them.
import { computed, effect, nextTick, ref, stop, watch } from 'vue'
import { leavesOf, rowIdOf, type TableColumn, type TableRow } from '#ui/tables/columns.ts'
import type { EngineInput } from '#ui/tables/state/rowEngine.ts'

/** Stands in for the engine's row, which would keep its first value for ever. */
class LiveRow implements TableRow<unknown> {
  readonly id: string
  readonly original: unknown
  readonly #column: TableColumn
  readonly #leaves: readonly TableColumn[]
  #value: unknown

  constructor(original: unknown, index: number, column: TableColumn, leaves: readonly TableColumn[]) {
    this.id = rowIdOf(original, index)
    this.original = original
    this.#column = column
    this.#leaves = leaves
  }

  refresh(): void {
    this.#value = this.#column.accessorFn?.(this.original)
  }

  getValue(columnId: string): unknown {
    if (columnId === this.#column.id) return this.#value
    return this.#leaves.find(({ id }) => id === columnId)?.accessorFn?.(this.original)
  }
}

/** By column id, in the order of the records. */
export type LiveRows = ReadonlyMap<string, readonly TableRow<unknown>[]>

/** After each reading, with the sorting and drawing that follow it, the page rests for so many times as long. */
const RESTS = 9

/**
 * However many values change, they are read once a frame at most, and those of thousands of rows less often. The engine
 * then gets an equal sort or filter anew, and works on the rows that it has: making thousands of them would take far longer.
 */
export function useLiveValues({ data, columns, state }: Pick<EngineInput, 'data' | 'columns' | 'state'>) {
  const rows = new Map<string, LiveRow[]>()
  const readings = ref(0)
  const leaves = computed(() => leavesOf(columns.value))
  const isLive = ({ id }: { id: string }) => leaves.value.some((leaf) => leaf.id === id && leaf.meta?.live)
  const followedIds = () =>
    [...state.value.sorting, ...state.value.columnFilters].filter(isLive).map(({ id }) => id)

  watch(
    [data, leaves, () => followedIds().join()],
    ([records, all], _before, onCleanup) => {
      rows.clear()
      for (const column of all.filter(({ id }) => followedIds().includes(id)))
        rows.set(
          column.id,
          records.map((record, index) => new LiveRow(record, index, column, all)),
        )
      let frame = 0
      let timer: ReturnType<typeof setTimeout> | undefined
      let restsUntil = 0
      const read = effect(
        () => {
          for (const ofColumn of rows.values()) for (const row of ofColumn) row.refresh()
        },
        {
          scheduler() {
            const toFrame = () => (frame = requestAnimationFrame(readAgain))
            timer ??= setTimeout(toFrame, restsUntil - performance.now())
          },
        },
      )
      function readAgain() {
        timer = undefined
        const start = performance.now()
        read()
        readings.value++
        void nextTick(() => {
          const end = performance.now()
          restsUntil = end + RESTS * (end - start)
        })
      }
      onCleanup(() => {
        clearTimeout(timer)
        if (frame) cancelAnimationFrame(frame)
        stop(read)
      })
    },
    // The engine must never meet rows of another list.
    { immediate: true, flush: 'sync' },
  )

  const renewed = <Entry extends { id: string }>(entries: Entry[]) =>
    entries.some(isLive) && readings.value > 0 ? [...entries] : entries

  return {
    rows: rows as LiveRows,
    state: computed(() => ({
      ...state.value,
      sorting: renewed(state.value.sorting),
      columnFilters: renewed(state.value.columnFilters),
    })),
  }
}
