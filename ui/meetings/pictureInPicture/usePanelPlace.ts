// Where the small panel of a meeting is: the user drags it within the window, which it never leaves.
import { useEventListener, useWindowSize } from '@vueuse/core'
import { computed, onScopeDispose, ref, shallowRef, watchEffect } from 'vue'
import { isDesktop } from '#ui/foundation/desktop.ts'
import { SidebarWidth } from '#ui/foundation/look/layout.ts'
import { isInConversation } from '#ui/state/routes/conversations.ts'
import { useUpdateServiceStore } from '#ui/updates/engine/updateService.ts'

const DEFAULT_WIDTH = 320
const DEFAULT_HEIGHT = (DEFAULT_WIDTH * 9) / 16
const TOP_BAR_HEIGHT = 48
const UPDATE_ALERT_HEIGHT = 40
/** Of a conversation: its name, and a pinned message. */
const HEADERS_HEIGHT = 100
/** Of the newest messages and the field below them. */
const NEWEST_HEIGHT = 200
/** Of the navigation. */
const LEFT = SidebarWidth.navigationSidebarWidth

/** Where there isn't room enough, the left and the upper edge win. */
const clamp = (value: number, min: number, max: number) => Math.max(min, Math.min(value, max))

/** Where the panel is while it shows, for what else floats: its controls must stay at hand. */
export const panelBox = shallowRef<{ x: number; y: number; width: number; height: number }>()

export function usePanelPlace() {
  const update = useUpdateServiceStore()
  const { width: windowWidth, height: windowHeight } = useWindowSize()

  const top = computed(() =>
    isDesktop ? TOP_BAR_HEIGHT + (update.qelmUpdateAvailable ? UPDATE_ALERT_HEIGHT : 0) : 0,
  )
  const width = computed(() => Math.min(DEFAULT_WIDTH, windowWidth.value - LEFT))
  const height = computed(() => Math.min(DEFAULT_HEIGHT, windowHeight.value))
  const keepInside = (x: number, y: number) => ({
    x: clamp(x, LEFT, windowWidth.value - width.value),
    y: clamp(y, top.value, windowHeight.value - height.value),
  })

  const first = {
    x: windowWidth.value - DEFAULT_WIDTH - 20,
    y: windowHeight.value - DEFAULT_HEIGHT - 50,
  }
  const aboveNewest = computed(() => {
    const lowest = windowHeight.value - NEWEST_HEIGHT - DEFAULT_HEIGHT
    return { x: first.x, y: Math.min(TOP_BAR_HEIGHT + HEADERS_HEIGHT, lowest) }
  })
  /** Where the user has left it: it comes back there when the window grows again. */
  const chosen = ref<{ x: number; y: number }>()
  const place = computed(() => {
    const { x, y } = chosen.value ?? (isInConversation() ? aboveNewest.value : first)
    return keepInside(x, y)
  })

  watchEffect(() => (panelBox.value = { ...place.value, width: width.value, height: height.value }))
  onScopeDispose(() => (panelBox.value = undefined))

  /** From the panel's corner to the pointer. */
  let grip: { x: number; y: number } | undefined
  function startDrag(event: PointerEvent) {
    const isOnButton = event.target instanceof Element && event.target.closest('button')
    if (event.button !== 0 || isOnButton) return
    grip = { x: event.clientX - place.value.x, y: event.clientY - place.value.y }
  }
  useEventListener(document, 'pointermove', ({ clientX, clientY }: PointerEvent) => {
    if (grip) chosen.value = keepInside(clientX - grip.x, clientY - grip.y)
  })
  useEventListener(document, ['pointerup', 'pointercancel'], () => (grip = undefined))

  const style = computed(() => ({
    left: `${place.value.x}px`,
    top: `${place.value.y}px`,
    width: `${width.value}px`,
    height: `${height.value}px`,
  }))
  return { style, startDrag }
}
