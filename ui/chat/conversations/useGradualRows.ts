// When a synchronisation ends, the list's first rows are built one at a time: all at once they hold up the page.
import { ref, watch, type Ref } from 'vue'
import { chatSyncState } from '#ui/chat/engine/sync/syncMachine.ts'
import { nextTask } from '#ui/foundation/nextTask.ts'

/** More than a high window shows. */
const GRADUAL_ROWS = 30

/** How many rows may be drawn. */
export function useGradualRows(): Readonly<Ref<number>> {
  const most = ref(Infinity)
  watch(chatSyncState, async (state) => {
    if (state !== 'synced') return
    for (most.value = 0; most.value < GRADUAL_ROWS; most.value++) await nextTask()
    most.value = Infinity
  })
  return most
}
