// Where the toasts stand: in the upper right corner, or as near as they cover nothing that is marked with `data-keep-free`. Where
// no place is free they cover as little as they can, and least of what is marked as "first": the controls of a live call.
import { useEventListener, useMutationObserver, useThrottleFn } from '@vueuse/core'
import { shallowRef, watch, type Ref } from 'vue'
import { useVueSonner } from 'vue-sonner'

const MARGIN = 16
export const GAP = 8
const FOLLOWS_MS = 200

interface Control {
  left: number
  right: number
  top: number
  bottom: number
  isFirst?: boolean
}

interface Place {
  top: number
  right: number
}

const CORNER: Place = { top: MARGIN, right: MARGIN }
/** Under the window's top bar, and under a page's header and tools, where they cover what the page is about. */
const [BELOW_BAR, BELOW_TOOLS] = [48, 148]
/** What that is worth in pixels, less than a button. */
const PAGE_WORTH = 300
/** So much of a control's edge can be covered and it still be read and pressed. */
const EDGE = 6
/** No window has so many pixels. */
const FIRST_WEIGHT = 1e9

const covers = (from: number, to: number, start: number, end: number) =>
  Math.max(0, Math.min(to, end - EDGE) - Math.max(from, start + EDGE))

/** The distances from the window's edges, for toasts that need so much room. */
export function freePlace(
  toasts: { width: number; height: number },
  controls: readonly Control[],
  windowWidth: number,
): Place {
  function covered({ top, right }: Place): number {
    const end = windowWidth - right
    const areas = controls.map(
      (control) =>
        covers(end - toasts.width, end, control.left, control.right) *
        covers(top, top + toasts.height, control.top, control.bottom) *
        (control.isFirst ? FIRST_WEIGHT : 1),
    )
    return areas.reduce((sum, area) => sum + area, top === BELOW_TOOLS ? PAGE_WORTH : 0)
  }
  const besides = controls
    .filter(({ top }) => top < BELOW_TOOLS + toasts.height)
    .map(({ left }) => windowWidth - left + GAP)
    .filter((right) => right > MARGIN && right + toasts.width <= windowWidth)
    .toSorted((a, b) => a - b)
  const places = [MARGIN, BELOW_BAR, BELOW_TOOLS].flatMap((top) =>
    [MARGIN, ...besides].map((right) => ({ top, right })),
  )
  return places.reduce((best, place) => (covered(place) < covered(best) ? place : best), CORNER)
}

export function useFreePlace(): Ref<Place> {
  const { activeToasts } = useVueSonner()
  const free = shallowRef(CORNER)
  function place() {
    const toasts = [...document.querySelectorAll<HTMLElement>('.toast')]
    const height = toasts.reduce((sum, { offsetHeight }) => sum + offsetHeight + GAP, -GAP)
    const width = Math.max(0, ...toasts.map(({ offsetWidth }) => offsetWidth))
    const controls = [...document.querySelectorAll<HTMLElement>('[data-keep-free]')].map((part) => {
      const { left, right, top, bottom } = part.getBoundingClientRect()
      return { left, right, top, bottom, isFirst: part.dataset.keepFree === 'first' }
    })
    free.value = freePlace({ width, height }, controls, innerWidth)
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
  return free
}
