// Where the toasts stand: as far right as they cover nothing that is marked with `data-keep-free`, such as the controls of a
// live call.
import { useEventListener, useMutationObserver, useThrottleFn } from '@vueuse/core'
import { ref, watch, type Ref } from 'vue'
import { useVueSonner } from 'vue-sonner'

export const MARGIN = 16
export const GAP = 8
const FOLLOWS_MS = 200

interface Sides {
  left: number
  right: number
  top: number
}

/** The distance from the window's right edge, for toasts that need so much room in the upper right corner. */
export function freeRight(
  toasts: { width: number; height: number },
  controls: readonly Sides[],
  windowWidth: number,
): number {
  const covered = controls.filter(({ top }) => top < MARGIN + toasts.height)
  const isFree = (right: number) => {
    const end = windowWidth - right
    return (
      end >= toasts.width && covered.every((part) => part.left >= end || part.right <= end - toasts.width)
    )
  }
  const besides = covered.map(({ left }) => windowWidth - left + GAP).toSorted((a, b) => a - b)
  return [MARGIN, ...besides].find(isFree) ?? MARGIN
}

export function useFreePlace(): Ref<number> {
  const { activeToasts } = useVueSonner()
  const right = ref(MARGIN)
  function place() {
    const toasts = [...document.querySelectorAll<HTMLElement>('.toast')]
    const height = toasts.reduce((sum, { offsetHeight }) => sum + offsetHeight + GAP, 0)
    const width = Math.max(0, ...toasts.map(({ offsetWidth }) => offsetWidth))
    const controls = [...document.querySelectorAll('[data-keep-free]')].map((part) =>
      part.getBoundingClientRect(),
    )
    right.value = freeRight({ width, height }, controls, innerWidth)
  }
  watch(activeToasts, place, { flush: 'post' })
  useEventListener('resize', place)
  // To ask where things are lays the page out, so a busy page is asked a few times a second.
  const follow = useThrottleFn(place, FOLLOWS_MS, true)
  useMutationObserver(
    () => (activeToasts.value.length > 0 ? document.body : null),
    () => void follow(),
    {
      childList: true,
      subtree: true,
    },
  )
  return right
}
