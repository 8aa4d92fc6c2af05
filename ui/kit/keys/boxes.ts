// Where elements are on the screen, as far as they show.

export interface Point {
  x: number
  y: number
}

/** On the screen, for a window of its own may move as it grows. */
export const onScreen = ({ x, y }: Point): Point => ({ x: x + screenX, y: y + screenY })

export const holds = (box: DOMRect, { x, y }: Point): boolean =>
  x >= box.left && x < box.right && y >= box.top && y < box.bottom

/** By less, no button of the one lies where a button of the other was. */
export function isAtPlaceOf(one: DOMRect, other: DOMRect): boolean {
  const width = Math.min(one.right, other.right) - Math.max(one.left, other.left)
  const height = Math.min(one.bottom, other.bottom) - Math.max(one.top, other.top)
  return width > Math.min(one.width, other.width) / 2 && height > Math.min(one.height, other.height) / 2
}

/** What floats over the page, or the page itself. */
export function layerOf(element: Element): Element {
  let top = element as HTMLElement
  while (top.offsetParent) top = top.offsetParent as HTMLElement
  return top
}

const cutsOff = (around: Element) =>
  around.scrollHeight > around.clientHeight && getComputedStyle(around).overflowY !== 'visible'

/** For many elements at one time: neighbours share the list around them, which is among `lists` afterwards. */
export function measuring() {
  const lists = new Set<Element>()
  const views = new Map<Element, DOMRect | undefined>()

  function viewAround(element: Element | null): DOMRect | undefined {
    if (!element) return undefined
    if (views.has(element)) return views.get(element)
    const isList = cutsOff(element)
    if (isList) lists.add(element)
    const view = isList ? element.getBoundingClientRect() : viewAround(element.parentElement)
    views.set(element, view)
    return view
  }

  /** A list draws rows beyond its view, where they would lie over whatever stands above or below it. */
  function shownBox(element: Element): DOMRect {
    const box = element.getBoundingClientRect()
    const view = viewAround(element.parentElement) ?? box
    const top = Math.max(box.top, view.top)
    const { x, y } = onScreen({ x: box.x, y: top })
    return new DOMRect(x, y, box.width, Math.max(0, Math.min(box.bottom, view.bottom) - top))
  }

  return { shownBox, lists }
}
