// When a synchronisation ends, the list's first rows are built a few at a time: all at once they hold up the page.
import { nextTick, ref, watch, type Ref } from 'vue'
import { chatSyncState } from '#ui/chat/engine/sync/syncMachine.ts'
import { shortBreak } from '#ui/foundation/nextTask.ts'
import { getFormattedDate } from '#ui/foundation/time/dateLabels.ts'

/** The rows that are built gradually: more than a high window shows. */
const GRADUAL_ROWS = 30

/** How long the page may build rows before it draws them, and answers the user. */
const SLICE_MS = 16

/** Formats one date of each kind ahead, while the server is being waited for: the first one costs more than a row. */
function loadCalendar(): void {
  for (const daysAgo of [0, 3, 30]) getFormattedDate(Date.now() - daysAgo * 86_400_000)
}

/** How many rows may be drawn. */
export function useGradualRows(): Readonly<Ref<number>> {
  const most = ref(Infinity)
  // Not every browser has `requestIdleCallback`.
  const page: Partial<Window> = window
  page.requestIdleCallback?.(loadCalendar)
  watch(chatSyncState, async (state) => {
    if (state !== 'synced') return
    most.value = 0
    await shortBreak()
    for (let began = performance.now(); most.value < GRADUAL_ROWS; most.value++) {
      await nextTick()
      if (performance.now() - began < SLICE_MS) continue
      await shortBreak()
      began = performance.now()
    }
    most.value = Infinity
  })
  return most
}
