// Remembers how far the user has scrolled in the call history. The place outlasts a call, which takes the screen meanwhile and
// adds an entry.
import { nextTick, onBeforeUnmount, onMounted, watch, type Ref } from 'vue'
import type { CallHistoryItem } from '#ui/calls/records/callHistoryItem.ts'
import { isCallViewShown } from '#ui/calls/voice/callView.ts'
import type { CallHistoryTab } from '#ui/calls/voice/history/filters.ts'
import { ROW_HEIGHTS } from '#ui/kit/lists/rowHeights.ts'

interface Place {
  tab: CallHistoryTab
  /** The first entry in view, and how many of its pixels are scrolled out of view. */
  callId: CallHistoryItem['id']
  hidden: number
}

let interrupted: Place | undefined

/** How many entries the list has to hold to reach the place that the user had before a call took the screen. */
export const entriesToPlace = (tab: CallHistoryTab, calls: readonly CallHistoryItem[]): number =>
  interrupted?.tab === tab ? calls.findIndex(({ id }) => id === interrupted?.callId) + 1 : 0

export function useReaderPlace(
  scroller: Readonly<Ref<HTMLElement | null>>,
  tab: CallHistoryTab,
  calls: () => readonly CallHistoryItem[],
): void {
  function placeIn(list: readonly CallHistoryItem[]): Place | undefined {
    const top = scroller.value?.scrollTop ?? 0
    const first = list[Math.floor(top / ROW_HEIGHTS.call)]
    return top && first ? { tab, callId: first.id, hidden: top % ROW_HEIGHTS.call } : undefined
  }

  /** Scrolls to the place after the next update, since only then the rows have their new room. */
  async function goTo(place: Place | undefined): Promise<void> {
    await nextTick()
    const index = calls().findIndex(({ id }) => id === place?.callId)
    if (place && scroller.value && index >= 0)
      scroller.value.scrollTop = index * ROW_HEIGHTS.call + place.hidden
  }

  onMounted(() => {
    if (interrupted?.tab === tab) void goTo(interrupted)
    interrupted = undefined
  })
  watch(calls, (_, before) => void goTo(placeIn(before)))
  onBeforeUnmount(() => (interrupted = isCallViewShown.value ? placeIn(calls()) : undefined))
}
