// Where the stack floats in the main window: at the lower right until the user drags it, and always whole inside.
import { useEventListener, useWindowSize } from '@vueuse/core'
import { computed, ref } from 'vue'
import { SidebarWidth } from '#ui/foundation/look/layout.ts'
import { engine } from '#ui/state/engines/engines.ts'
import { isInConversation } from '#ui/state/routes/conversations.ts'

const STACK_WIDTH = 270
const HEADER_HEIGHT = 30
const TOAST_HEIGHT = 80
const LIST_GAP = 4
const MARGIN = 16
/** Below the top bar. */
const MIN_TOP = 56
/** Above the field in which the user writes. */
const DEFAULT_BOTTOM_MARGIN = 72
/** Above the small panel of a meeting, whose controls must stay at hand. In a conversation the panel is higher. */
const MARGIN_IN_MEETING = 238

/** In a window that is too small for both limits, the lower one holds. */
const clamp = (value: number, min: number, max: number) => Math.max(min, Math.min(value, max))

export function useStackPosition(cardCount: () => number) {
  const { width, height } = useWindowSize()
  const dragged = ref<{ left: number; top: number }>()
  /** Where the pointer holds the stack. */
  let grip: { x: number; y: number } | undefined

  const position = computed(() => {
    const stackHeight = HEADER_HEIGHT + cardCount() * (TOAST_HEIGHT + LIST_GAP)
    const hasPanelBelow = engine('meetingSession').isInMeeting && !isInConversation()
    const margin = hasPanelBelow ? MARGIN_IN_MEETING : DEFAULT_BOTTOM_MARGIN
    const { left = Infinity, top = height.value - stackHeight - margin } = dragged.value ?? {}
    return {
      left: clamp(left, SidebarWidth.navigationSidebarWidth + MARGIN, width.value - STACK_WIDTH - MARGIN),
      top: clamp(top, MIN_TOP, height.value - stackHeight - MARGIN),
    }
  })

  useEventListener('pointermove', ({ clientX, clientY }) => {
    if (grip) dragged.value = { left: clientX - grip.x, top: clientY - grip.y }
  })
  useEventListener(['pointerup', 'pointercancel'], () => {
    if (grip) dragged.value &&= position.value
    grip = undefined
  })

  return {
    /** Captured, the pointer's release clicks nothing that it ends over. */
    startDrag: ({ clientX, clientY, pointerId, currentTarget }: PointerEvent): void => {
      grip = { x: clientX - position.value.left, y: clientY - position.value.top }
      if (currentTarget instanceof Element) currentTarget.setPointerCapture(pointerId)
    },
    stackStyle: computed(() => ({
      left: `${position.value.left}px`,
      top: `${position.value.top}px`,
      width: `${STACK_WIDTH}px`,
      maxHeight: `${height.value - position.value.top - MARGIN}px`,
    })),
  }
}
