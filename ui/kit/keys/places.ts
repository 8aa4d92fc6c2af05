// Finds what has come, by itself, to where something else was. For about a second it takes no press, and looks so: a hand may
// have been on its way to what is gone.

export const SETTLING_MS = 1200
/** What floats in over the page, or comes all the time as messages do: whoever presses later than that has seen it. */
const BRIEFLY_MS = 400
const LOOK_EVERY_MS = 200
const SCROLLING_MS = 100
/** A list that has grown scrolls by itself, as to show what has come at its end, unless the user has just turned the wheel. */
const FOLLOWING_MS = 400
/** What is still there after so long has not ended, as when a transfer is refused. */
const END_MS = 5000
export const CONTROLS = 'a, button, [role="button"], [role="option"], [data-row-command]'
/** To open a row does no harm. */
const COMMANDS = `:is(${CONTROLS}):not([data-row-button])`

interface Point {
  x: number
  y: number
}

interface Part {
  thing: unknown
  /** Of a list, and not what the user is busy with, such as a call. */
  isRow: boolean
  isBrief: boolean
}

interface Place extends Part {
  element: Element
  /** What floats over the page, or the page itself. */
  layer: Element
  box: DOMRect
}

const parts = new Map<Element, Part>()
let places: Place[] = []
/** On the screen. */
let hand: Point = { x: -1, y: -1 }
/** What the user ends themselves, and where they have pressed for it: there they may press once too often. */
const ended = new Map<unknown, { since: number; pressed: Point | undefined }>()
/** What takes no press yet: the commands of a part, or the whole element. */
const settling = new Map<Element, { until: number; isWhole: boolean; isBrief: boolean }>()

const holds = (box: DOMRect, { x, y }: Point) =>
  x >= box.left && x < box.right && y >= box.top && y < box.bottom

/** By less, no button of the one lies where a button of the other was. */
function isAtPlaceOf(one: DOMRect, other: DOMRect): boolean {
  const width = Math.min(one.right, other.right) - Math.max(one.left, other.left)
  const height = Math.min(one.bottom, other.bottom) - Math.max(one.top, other.top)
  return width > Math.min(one.width, other.width) / 2 && height > Math.min(one.height, other.height) / 2
}

/** On the screen, for a window of its own may move as it grows. */
const onScreen = ({ x, y }: Point): Point => ({ x: x + screenX, y: y + screenY })

function layerOf(element: Element): Element {
  let top = element as HTMLElement
  while (top.offsetParent) top = top.offsetParent as HTMLElement
  return top
}

const cutsOff = (around: Element) =>
  around.scrollHeight > around.clientHeight && getComputedStyle(around).overflowY !== 'visible'

interface Scroll {
  top: number
  height: number
  grownAt: number
}

/** Of the lists that have parts, now and at the look before. */
let scrolls = new Map<Element, Scroll>()
let formerScrolls = scrolls
let scrollWishedUntil = -Infinity

export const noteScrollWish = (): number => (scrollWishedUntil = performance.now() + FOLLOWING_MS)

function scrollOf({ scrollTop: top, scrollHeight: height }: Element, before?: Scroll): Scroll {
  const hasGrown = before && before.height !== height
  return { top, height, grownAt: hasGrown ? performance.now() : (before?.grownAt ?? -Infinity) }
}

function isFollowing({ grownAt }: Scroll): boolean {
  const now = performance.now()
  return now < grownAt + FOLLOWING_MS && now >= scrollWishedUntil
}

/** Of the list around an element. Its neighbours find it in `known`. */
function viewAround(element: Element | null, known: Map<Element, DOMRect | undefined>): DOMRect | undefined {
  if (!element) return undefined
  if (known.has(element)) return known.get(element)
  const isView = cutsOff(element)
  if (isView) scrolls.set(element, scrollOf(element, formerScrolls.get(element)))
  known.set(element, isView ? element.getBoundingClientRect() : viewAround(element.parentElement, known))
  return known.get(element)
}

/** A list draws rows beyond its view, where they would lie over whatever stands above or below it. */
function shownBox(element: Element, known: Map<Element, DOMRect | undefined>): DOMRect {
  const box = element.getBoundingClientRect()
  const view = viewAround(element.parentElement, known) ?? box
  const top = Math.max(box.top, view.top)
  const { x, y } = onScreen({ x: box.x, y: top })
  return new DOMRect(x, y, box.width, Math.max(0, Math.min(box.bottom, view.bottom) - top))
}

function findPlaces(): Place[] {
  const known = new Map<Element, DOMRect | undefined>()
  return [...parts].map(([element, part]) => ({
    ...part,
    element,
    layer: layerOf(element),
    box: shownBox(element, known),
  }))
}

function hasMoved({ element, thing, box }: Place, former: Place[]): boolean {
  const before = former.find((place) => place.element === element)
  return !before || before.thing !== thing || !isAtPlaceOf(before.box, box)
}

function release(): void {
  const now = performance.now()
  for (const [element, { until }] of settling)
    if (until <= now) {
      settling.delete(element)
      element.removeAttribute('data-settling')
    }
  if (settling.size > 0) setTimeout(release, LOOK_EVERY_MS)
}

function settle(element: Element | undefined, isWhole: boolean, ms = SETTLING_MS): void {
  if (!element) return
  if (settling.size === 0) setTimeout(release, LOOK_EVERY_MS)
  const former = settling.get(element)
  const mark = {
    until: Math.max(performance.now() + ms, former?.until ?? 0),
    isWhole: isWhole || !!former?.isWhole,
    isBrief: ms === BRIEFLY_MS && former?.isBrief !== false,
  }
  settling.set(element, mark)
  element.setAttribute('data-settling', mark.isBrief ? 'briefly' : mark.isWhole ? 'whole' : 'commands')
}

const controlsOf = (element: Element, selector: string): Element[] => [
  ...(element.matches(selector) ? [element] : []),
  ...element.querySelectorAll(selector),
]
const controlAt = (element: Element, { x, y }: Point) =>
  controlsOf(element, CONTROLS).find((control) =>
    holds(control.getBoundingClientRect(), { x: x - screenX, y: y - screenY }),
  )

/** The first has come where the second was. */
function protect(place: Place, gone: Place): void {
  const end = ended.get(gone.thing)
  if (end && performance.now() < end.since + END_MS) {
    if (end.pressed) settle(controlAt(place.element, end.pressed), true)
    return
  }
  const ms = place.isBrief ? BRIEFLY_MS : SETTLING_MS
  if (place.isRow || !gone.isRow) settle(place.element, false, ms)
  // Where the hand is already, it has been aimed.
  if ([place.box, gone.box].every((box) => holds(box, hand)))
    settle(place.isRow ? place.element : controlAt(place.element, hand), true, ms)
}

/** The user has asked for the rows that come until then. */
let meantUntil = -Infinity
let isMeant = false
let isScrolling = false
/** What moves in them does so by the user's hand, and nothing else does. */
let scrolledLists = new Set<Node>()
let frame: number | undefined
let timer: ReturnType<typeof setTimeout> | undefined
let changes: MutationObserver | undefined

function look(): void {
  if (frame !== undefined) cancelAnimationFrame(frame)
  clearTimeout(timer)
  frame = timer = undefined
  const former = places
  formerScrolls = scrolls
  scrolls = new Map()
  places = findPlaces()
  // A press may come before the event that tells of the scrolling.
  for (const [list, scroll] of scrolls) {
    const before = formerScrolls.get(list)
    if (before && before.top !== scroll.top && !isFollowing(scroll)) scrolledLists.add(list)
  }
  const moved = [...scrolledLists]
  scrolledLists = new Set()
  const isAskedFor = isMeant
  const isAnswered = performance.now() < meantUntil
  isMeant = isScrolling = false
  if (parts.size === 0) {
    changes?.disconnect()
    changes = undefined
  }
  if (isAskedFor) return
  for (const place of places) {
    if ((isAnswered && place.isRow) || moved.some((list) => list.contains(place.element))) continue
    const mayTouch = former.filter(({ thing, box }) => thing !== place.thing && isAtPlaceOf(box, place.box))
    const gone = mayTouch.filter(
      ({ thing }) => !places.some((now) => now.thing === thing && isAtPlaceOf(now.box, place.box)),
    )
    if (gone.length === 0) continue
    const isNewHere = hasMoved(place, former)
    // What floats uncovers others when it goes: a menu's items do so by the user's hand.
    for (const other of gone)
      if (other.layer === place.layer ? isNewHere : other.layer !== document.body && !other.isRow)
        protect(place, other)
  }
}

function lookSoon(): void {
  if (!isScrolling) frame ??= requestAnimationFrame(look)
}

/** Asked in every frame, the browser would lay out anew whatever is animated: only what comes, goes or moves is looked at at once. */
function noteChanges(records: MutationRecord[]): void {
  if (records.some(({ type, target }) => type === 'childList' || parts.has(target as Element))) lookSoon()
  else timer ??= setTimeout(look, LOOK_EVERY_MS)
}

/** It has floated in by itself, and the hand may be on its way to what lies below. */
export function settleArrival(element: Element): void {
  if (performance.now() >= meantUntil) settle(element, false, BRIEFLY_MS)
}

export function addPart(element: Element, part: Part): void {
  if (!changes) {
    changes = new MutationObserver(noteChanges)
    changes.observe(document, { subtree: true, childList: true, attributes: true, characterData: true })
  }
  parts.set(element, part)
  lookSoon()
}

export function removePart(element: Element): void {
  parts.delete(element)
  lookSoon()
}

export const isPart = (node: EventTarget): boolean => parts.has(node as Element)

/** Whatever comes with the next frame is what the user means, and so are the rows that come until `ms` have passed. */
export function expectChange(ms = 0): void {
  isMeant = true
  meantUntil = Math.max(meantUntil, performance.now() + ms)
  if (parts.size > 0) lookSoon()
}

/** Where things are is asked when the scrolling pauses. */
export function noteScroll({ target }: Event): void {
  if (![...parts.keys()].some((part) => (target as Node).contains(part))) return
  const known = scrolls.get(target as Element)
  if (known && isFollowing(scrollOf(target as Element, known))) {
    lookSoon()
    return
  }
  scrolledLists.add(target as Node)
  isScrolling = true
  if (frame !== undefined) cancelAnimationFrame(frame)
  clearTimeout(timer)
  frame = undefined
  timer = setTimeout(look, SCROLLING_MS)
}

/** The user ends the thing: whatever comes in its place can be used at once, but for what lies under the same press. */
export function noteEnd(thing: string, isPressed: boolean): void {
  const since = performance.now()
  for (const [other, end] of ended) if (since - end.since > END_MS) ended.delete(other)
  ended.set(thing, { since, pressed: isPressed ? hand : undefined })
}

/** What has come by itself is known before the user's press brings more. */
export function lookIfDue(): void {
  if (frame !== undefined || timer !== undefined) look()
}

/** Whether the press lands on what has just come. It may fall through that to what is around it. */
export function isTooSoon({ target, clientX: x, clientY: y }: MouseEvent): boolean {
  lookIfDue()
  return [...settling].some(
    ([element, { isWhole }]) =>
      (element.contains(target as Node) || (target as Node).contains(element)) &&
      (isWhole ? [element] : controlsOf(element, COMMANDS)).some((dead) =>
        holds(dead.getBoundingClientRect(), { x, y }),
      ),
  )
}

export function noteHand({ clientX: x, clientY: y }: MouseEvent): void {
  hand = onScreen({ x, y })
}
