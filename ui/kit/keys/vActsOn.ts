// The directive `acts-on` names what the buttons in a part of the page act on, such as a call's id. What changes by itself may
// slide another call's buttons under a hand that is on its way: for about a second they take no press, and look the same.
import { watch, type Directive } from 'vue'
import { refuseClick } from '#ui/kit/buttons/disabledWithFocus.ts'

const SETTLING_MS = 1200
const LOOK_EVERY_MS = 200
/** A look is as old as this when what it saw may have been there until `SETTLING_MS` ago. */
const LOOK_LASTS_MS = SETTLING_MS + LOOK_EVERY_MS

interface Place {
  thing: string
  box: DOMRect
}

/** Of the parts that are on the page. */
const things = new Map<Element, string>()
/** What stood where of late. */
let looks: { at: number; places: Place[] }[] = []
let timer: ReturnType<typeof setInterval> | undefined

/** What is still there after so long has not ended, as when a transfer is refused. */
const END_MS = 5000

/** What the user ends themselves, since when, and the button for it, which may be pressed once too often. */
const ended = new Map<string, { since: number; button: DOMRect | undefined }>()

/** On the screen, for a window of its own may move as it grows. */
const onScreen = ({ x, y, width, height }: DOMRect) =>
  new DOMRect(x + window.screenX, y + window.screenY, width, height)

const cutsOff = (around: Element) =>
  around.scrollHeight > around.clientHeight && getComputedStyle(around).overflowY !== 'visible'

/** A list draws rows beyond its view, where they would lie over whatever stands above or below it. */
function shownBox(part: Element): DOMRect {
  const box = part.getBoundingClientRect()
  let list = part.parentElement
  while (list && !cutsOff(list)) list = list.parentElement
  if (!list) return box
  const view = list.getBoundingClientRect()
  const top = Math.max(box.top, view.top)
  return new DOMRect(box.x, top, box.width, Math.max(0, Math.min(box.bottom, view.bottom) - top))
}

const findPlaces = (): Place[] =>
  [...things].map(([part, thing]) => ({ thing, box: onScreen(shownBox(part)) }))

/**
 * Whether anything may have moved since the last look. To ask where things are has all that is animated drawn anew, so it is
 * only done after a change.
 */
let isOutdated = true
const noteChange = () => void (isOutdated = true)
let changes: MutationObserver | undefined
let corner = ''
let places: Place[] = []

function look(): void {
  const at = performance.now()
  looks = looks.filter((past) => at - past.at < LOOK_LASTS_MS)
  const cornerNow = `${window.screenX} ${window.screenY}`
  if (isOutdated || cornerNow !== corner) places = findPlaces()
  isOutdated = false
  corner = cornerNow
  if (places.length > 0) looks.push({ at, places })
  else if (looks.length === 0) {
    clearInterval(timer)
    timer = undefined
    changes?.disconnect()
    ended.clear()
  }
}

/**
 * Whatever the user's own press or scrolling has changed is what they mean from here on. A page that had to be loaded says so
 * itself: the press that opened it was over by then.
 */
export function lookAnew(): void {
  looks = []
  noteChange()
  look()
}

const holds = (box: DOMRect | undefined, x: number, y: number) =>
  !!box && x >= box.left && x < box.right && y >= box.top && y < box.bottom

const sizeOf = ({ box }: Place) => box.width * box.height

function hasJustSlidUnder(part: Element, { clientX, clientY }: MouseEvent): boolean {
  const [x, y] = [clientX + window.screenX, clientY + window.screenY]
  const now = performance.now()
  return looks.some(({ at, places }) => {
    // A row lies in its list and a card over a page: the smallest is on top.
    const [hit] = places.filter(({ box }) => holds(box, x, y)).toSorted((a, b) => sizeOf(a) - sizeOf(b))
    if (now - at >= LOOK_LASTS_MS || !hit || hit.thing === things.get(part)) return false
    const end = ended.get(hit.thing)
    return !end || at > end.since + END_MS || holds(end.button, x, y)
  })
}

let isPressing = false
/** The button that is being pressed, where it is one. */
let pressed: DOMRect | undefined

/** Whether what happens now is the doing of the user's press. */
export const isAskedFor = (): boolean => isPressing

function notePress(button?: Element | null, hasChanged = () => true): void {
  isPressing = true
  pressed = button?.getBoundingClientRect()
  setTimeout(() => {
    isPressing = false
    if (timer && hasChanged()) lookAnew()
  })
}

/** A key presses the button that has the focus, wherever that has moved. */
function answerPress(event: MouseEvent): void {
  const part = event.composedPath().find((node) => things.has(node as Element)) as Element | undefined
  if (part && event.detail > 0 && hasJustSlidUnder(part, event)) {
    refuseClick(event)
    noteChange()
  } else if (event.type === 'click') notePress((event.target as Element).closest('button'))
}

/**
 * In a line to fill in, it is what the user dials or searches. Whoever writes a text presses it all the time, and mostly
 * nothing moves: what had moved before still counts.
 */
function answerKey({ key, target }: KeyboardEvent): void {
  if (key !== 'Enter') return
  const before = target instanceof HTMLInputElement ? '' : JSON.stringify(findPlaces())
  notePress(undefined, () => JSON.stringify(findPlaces()) !== before)
}

function answerScroll({ target }: Event): void {
  if ([...things.keys()].some((part) => (target as Node).contains(part))) lookAnew()
}

/** The user ends the thing: whatever comes in its place can be used at once, but for what lies under the same press. */
export function expectEnd(thing: string): void {
  const button = isPressing && pressed ? onScreen(pressed) : undefined
  ended.set(thing, { since: performance.now(), button })
}

/** The part is keyed by the thing that it names, or it would keep the focus for the next one. */
export const vActsOn: Directive<HTMLElement, string> = {
  mounted(part, { value }) {
    things.set(part, value)
    noteChange()
    document.addEventListener('mousedown', answerPress, true)
    document.addEventListener('click', answerPress, true)
    document.addEventListener('keydown', answerKey, true)
    document.addEventListener('scroll', answerScroll, true)
    // A field grows with its text.
    document.addEventListener('input', noteChange, true)
    window.addEventListener('resize', noteChange)
    document.addEventListener('transitionend', noteChange, true)
    if (timer) return
    timer = setInterval(look, LOOK_EVERY_MS)
    changes ??= new MutationObserver(noteChange)
    changes.observe(document, { subtree: true, childList: true, attributes: true, characterData: true })
  },
  beforeUnmount(part) {
    things.delete(part)
    noteChange()
  },
}

/** The same for keys that act on whatever is current, as shortcuts do. */
export function useSettledKeys(thing: () => string | undefined) {
  let settledAt = -Infinity
  const unsettle = () => (settledAt = performance.now() + SETTLING_MS)
  const areSettled = () => performance.now() >= settledAt
  watch(
    thing,
    (_, former) => {
      if (isPressing) settledAt = -Infinity
      else if (former) unsettle()
    },
    { flush: 'sync' },
  )
  return {
    areSettled,
    unsettle,
    /** For keys that come in a row, as a card's number does: the rest of it ends with a pause. */
    takesNextInRow(): boolean {
      const isTaken = areSettled()
      if (!isTaken) unsettle()
      return isTaken
    },
  }
}
