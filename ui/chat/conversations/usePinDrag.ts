// Dragging a pinned chat to another place among the pinned ones. Rows have one height, so a distance is a place.
import { useEventListener } from '@vueuse/core'
import { computed, ref } from 'vue'
import { useEscapeKey } from '#ui/kit/keys/useEscapeKey.ts'
import { ROW_HEIGHTS } from '#ui/kit/lists/rowHeights.ts'

/**
 * A drag begins only after the press was held this long, in milliseconds: one that moves earlier is a click that
 * slipped.
 */
const HOLD_TIME = 100
const LEAST_DISTANCE = 4
const ITEM_HEIGHT = ROW_HEIGHTS.conversation

export function usePinDrag(
  count: () => number,
  scrollTop: () => number,
  move: (from: number, to: number) => void,
) {
  let press: { from: number; y: number; time: number } | undefined
  /** Whether a drag was begun: its release is no click, even if it was cancelled. */
  let reorderingSession = false
  const held = ref<{ from: number; distance: number }>()

  const drag = computed(() => {
    if (!held.value) return undefined
    const { from, distance } = held.value
    const place = Math.max(0, Math.min(count() - 1, from + distance / ITEM_HEIGHT))
    const to = Math.round(place)
    return { from, to, /** From the row's place at `to`, in pixels. */ offset: (place - to) * ITEM_HEIGHT }
  })

  function start(event: PointerEvent, index: number): void {
    if (event.button === 0 && index < count())
      press = { from: index, y: event.clientY + scrollTop(), time: event.timeStamp }
  }

  function cancel(): void {
    press = held.value = undefined
  }

  useEventListener('pointermove', ({ clientY, timeStamp }) => {
    if (!press) return
    const distance = clientY + scrollTop() - press.y
    if (!held.value && Math.abs(distance) < LEAST_DISTANCE) return
    if (timeStamp - press.time < HOLD_TIME) cancel()
    else {
      reorderingSession = true
      held.value = { from: press.from, distance }
    }
  })
  useEventListener('pointerup', () => {
    if (drag.value) move(drag.value.from, drag.value.to)
    cancel()
    if (reorderingSession) setTimeout(() => (reorderingSession = false))
  })
  useEventListener('pointercancel', () => {
    reorderingSession = false
    cancel()
  })
  useEventListener('click', (event) => reorderingSession && event.stopPropagation(), { capture: true })
  useEscapeKey(cancel, { active: held })

  return { drag, start, cancel }
}
