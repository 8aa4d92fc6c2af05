// Where the stack floats in the main window: at the right until the user drags it, and always whole inside. In a conversation
// it stands above the newest messages, elsewhere at the lower edge.
import { useEventListener, useWindowSize } from '@vueuse/core'
import { computed, ref } from 'vue'
import { SidebarWidth } from '#ui/foundation/look/layout.ts'
import { panelBox } from '#ui/meetings/pictureInPicture/usePanelPlace.ts'
import { isInConversation } from '#ui/state/routes/conversations.ts'
import { currentRoute } from '#ui/state/routes/navigation.ts'
import { RouteNames } from '#ui/state/routes/routeNames.ts'
import { rightSidebarWidth } from '#ui/widgets/layout/rightSidebarWidth.ts'

const STACK_WIDTH = 270
const HEADER_HEIGHT = 30
const TOAST_HEIGHT = 80
const LIST_GAP = 4
const MARGIN = 16
/** Below the top bar. */
const MIN_TOP = 56
/** Below the name of a conversation, and a pinned message. */
const CONVERSATION_TOP = 148
/** Above the field in which the user writes. */
const DEFAULT_BOTTOM_MARGIN = 72
/** The height of a meeting's controls, which are below that field. */
const MEETING_CONTROLS = 80
/** The distance to the small panel of a meeting. */
const PANEL_GAP = 8

/** In a window that is too small for both limits, the lower one holds. */
const clamp = (value: number, min: number, max: number) => Math.max(min, Math.min(value, max))

interface Corner {
  left: number
  top: number
}

/** Above the small panel of a meeting where there is room, or else beside it: its controls must stay at hand. */
function besidePanel({ left, top }: Corner, stackHeight: number): Corner {
  const panel = panelBox.value
  const isApart =
    !panel ||
    left + STACK_WIDTH <= panel.x ||
    left >= panel.x + panel.width ||
    top + stackHeight <= panel.y ||
    top >= panel.y + panel.height
  if (isApart) return { left, top }
  const above = panel.y - PANEL_GAP - stackHeight
  return above >= MIN_TOP ? { left, top: above } : { left: panel.x - PANEL_GAP - STACK_WIDTH, top }
}

export function useStackPosition(cardCount: () => number) {
  const { width, height } = useWindowSize()
  const dragged = ref<Corner>()
  /** Where the pointer holds the stack. */
  let grip: { x: number; y: number } | undefined

  const position = computed(() => {
    const stackHeight = HEADER_HEIGHT + cardCount() * (TOAST_HEIGHT + LIST_GAP)
    const keepInside = ({ left, top }: Corner): Corner => ({
      left: clamp(left, SidebarWidth.navigationSidebarWidth + MARGIN, width.value - STACK_WIDTH - MARGIN),
      top: clamp(top, MIN_TOP, height.value - stackHeight - MARGIN),
    })
    if (dragged.value) return keepInside(dragged.value)
    const below = currentRoute()?.name === RouteNames.MEETING_LIVE ? MEETING_CONTROLS : 0
    const bottom = height.value - stackHeight - DEFAULT_BOTTOM_MARGIN - below
    // The stack leaves the right column free, which tells about the other party of a conversation.
    const left = width.value - rightSidebarWidth.value - STACK_WIDTH - MARGIN
    const first = isInConversation()
      ? keepInside({ left, top: Math.min(CONVERSATION_TOP, bottom) })
      : keepInside({ left: Infinity, top: bottom })
    return keepInside(besidePanel(first, stackHeight))
  })

  useEventListener('pointermove', ({ clientX, clientY }) => {
    if (grip) dragged.value = { left: clientX - grip.x, top: clientY - grip.y }
  })
  useEventListener(['pointerup', 'pointercancel'], () => {
    if (grip) dragged.value &&= position.value
    grip = undefined
  })

  return {
    /** Begins to drag the stack. The pointer is captured, so that its release clicks nothing that it ends over. */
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
