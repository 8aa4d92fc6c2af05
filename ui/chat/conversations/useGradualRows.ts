// When a synchronisation ends, the list's first rows are built one at a time: all at once they hold up the page.
import { ref, watch, type Ref } from 'vue'
import { chatSyncState } from '#ui/chat/engine/sync/syncMachine.ts'
import { shortBreak } from '#ui/foundation/nextTask.ts'
import { getFormattedDate } from '#ui/foundation/time/dateLabels.ts'

/** More than a high window shows. */
const GRADUAL_ROWS = 30

/** How many rows may be drawn. */
export function useGradualRows(): Readonly<Ref<number>> {
  const most = ref(Infinity)
  watch(chatSyncState, async (state) => {
    if (state !== 'synced') return
    most.value = 0
    await shortBreak()
    // The page's first time of day loads the calendar's data, which costs more than a row.
    getFormattedDate(Date.now())
    await shortBreak()
    for (; most.value < GRADUAL_ROWS; most.value++) await shortBreak()
    most.value = Infinity
  })
  return most
}
