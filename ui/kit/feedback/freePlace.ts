// Where the toasts stand: in the upper right corner, or as near as they cover nothing that a user can press or fill in. Where no
// place is free of all that they cover as little as they can, and least of what has `data-keep-free`: a live call's controls.
import { useDebounceFn, useEventListener, useMutationObserver } from '@vueuse/core'
import { shallowRef, watch, type Ref } from 'vue'
import { useVueSonner } from 'vue-sonner'
import { measuring } from '#ui/kit/keys/boxes.ts'
import { openDialog } from '#ui/kit/keys/openDialog.ts'
import { CONTROLS } from '#ui/kit/keys/settling.ts'

const MARGIN = 16
export const GAP = 8
const SETTLES_MS = 200
const FOLLOWS_MS = 1000

interface Control {
  left: number
  right: number
  top: number
  bottom: number
  isFirst?: boolean
  /** It came there as its list was scrolled, and goes on with the next scroll. */
  isPassing?: boolean
}

interface Place {
  top: number
  right: number
}

const CORNER: Place = { top: MARGIN, right: MARGIN }

/** So much of a control's edge can be covered and it still be read and pressed. */
const EDGE = 6
/** Where so much of a row or a field shows, it can still be pressed. */
const ENOUGH = 160
/** What a covered control is worth, in pixels of the way from the corner. */
const WORTH = 1000
const FIRST_WORTH = 1e6

/** How far from the corner. What the page is about stands below. */
const wayTo = ({ top, right }: Place) => right + 2 * top

function shareCovered(from: number, to: number, start: number, end: number): number {
  const edge = Math.min(EDGE, (end - start) / 3)
  const covered = Math.min(to, end - edge) - Math.max(from, start + edge)
  return Math.max(0, covered) / (end - start - 2 * edge)
}

function costOf(
  { top, right }: Place,
  toasts: { width: number; height: number },
  controls: readonly Control[],
  windowWidth: number,
): number {
  const end = windowWidth - right
  return controls.reduce((sum, control) => {
    const across = shareCovered(end - toasts.width, end, control.left, control.right)
    if (!control.isFirst && (control.right - control.left) * (1 - across) > ENOUGH) return sum
    const down = shareCovered(top, top + toasts.height, control.top, control.bottom)
    return sum + across * down * (control.isFirst ? FIRST_WORTH : WORTH)
  }, 0)
}

/** The distances from the window's edges, for toasts that need so much room. They stay where no other place is much better. */
export function freePlace(
  toasts: { width: number; height: number },
  controls: readonly Control[],
  window: { width: number; height: number },
  former?: Place,
): Place {
  const cost = (place: Place, among = controls) => costOf(place, toasts, among, window.width)
  const tops = new Set([MARGIN, ...controls.map(({ bottom }) => Math.ceil(bottom) + GAP)])
  const rights = new Set([MARGIN, ...controls.map(({ left }) => Math.ceil(window.width - left) + GAP)])
  const places = [...tops]
    .filter((top) => top >= MARGIN && top + toasts.height + MARGIN <= window.height)
    .flatMap((top) => [...rights].map((right) => ({ top, right })))
    .filter(({ right }) => right >= MARGIN && right + toasts.width <= window.width)
    .toSorted((a, b) => wayTo(a) - wayTo(b))
  let best = CORNER
  let least = Infinity
  for (const place of places) {
    if (wayTo(place) >= least) break
    const whole = wayTo(place) + cost(place)
    if (whole < least) [best, least] = [place, whole]
  }
  const staying = controls.filter(({ isFirst, isPassing }) => isFirst || !isPassing)
  return former && cost(former, staying) < cost(best, staying) + WORTH / 2 ? former : best
}

const FIELDS = 'input, select, textarea, [contenteditable="true"]'

const SEEN = { opacityProperty: true, visibilityProperty: true }

function findControls(scrolled: readonly Node[]): Control[] {
  const { shownBox } = measuring()
  // Behind a dialog nothing can be pressed.
  const pressed = (openDialog() ?? document).querySelectorAll(`${CONTROLS}, ${FIELDS}`)
  const kept = document.querySelectorAll('[data-keep-free]')
  return [...new Set([...kept, ...pressed])].flatMap((element) => {
    const { x, y, width, height } = shownBox(element)
    const isShown = width && height && element.checkVisibility(SEEN) && !element.closest('.toast')
    if (!isShown) return []
    const [left, top] = [x - screenX, y - screenY]
    return {
      left,
      top,
      right: left + width,
      bottom: top + height,
      isFirst: element.matches('[data-keep-free]'),
      isPassing: scrolled.some((list) => list.contains(element)),
    }
  })
}

export function useFreePlace(): Ref<Place> {
  const { activeToasts } = useVueSonner()
  const free = shallowRef(CORNER)
  /** The lists that have been scrolled beside these toasts, on this page. */
  const scrolled = new Set<Node>()
  let page = ''

  function place(former?: Place) {
    const toasts = [...document.querySelectorAll<HTMLElement>('.toast')]
    // None slips away from under the hand.
    if (toasts.length === 0 || toasts.some((toast) => toast.matches(':hover'))) return
    const height = toasts.reduce((sum, { offsetHeight }) => sum + offsetHeight + GAP, -GAP)
    const width = Math.max(...toasts.map(({ offsetWidth }) => offsetWidth))
    if (!former || page !== location.pathname) scrolled.clear()
    page = location.pathname
    free.value = freePlace(
      { width, height },
      findControls([...scrolled]),
      { width: innerWidth, height: innerHeight },
      former,
    )
  }
  watch(activeToasts, (now, before) => place(now.length > 0 && before.length > 0 ? free.value : undefined), {
    flush: 'post',
  })
  useEventListener('resize', () => place())
  const isShown = () => activeToasts.value.length > 0
  useEventListener(
    () => (isShown() ? document : null),
    'scroll',
    ({ target }) => target !== document && scrolled.add(target as Node),
    { capture: true, passive: true },
  )
  // To ask where things are lays the page out, so it is done when a busy page or a scrolled list comes to rest.
  const follow = useDebounceFn(() => place(free.value), SETTLES_MS, { maxWait: FOLLOWS_MS })
  useMutationObserver(
    () => (isShown() ? document.body : null),
    () => void follow(),
    {
      childList: true,
      subtree: true,
    },
  )
  return free
}
