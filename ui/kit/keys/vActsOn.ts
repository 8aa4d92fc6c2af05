// The directive `acts-on` names what the buttons in a part of the page act on, such as a call's id, and keeps a press from what
// it wasn't aimed at.
import { watch, type Directive } from 'vue'
import { refuseClick } from '#ui/kit/buttons/disabledWithFocus.ts'
import {
  addPart,
  expectChange,
  isPart,
  lookIfDue,
  noteEnd,
  noteHand,
  noteScroll,
  removePart,
  settleArrival,
} from '#ui/kit/keys/places.ts'
import { noteScrollWish } from '#ui/kit/keys/scrolling.ts'
import { CONTROLS, isSettling, SETTLING_MS } from '#ui/kit/keys/settling.ts'

/** What a list shows so soon after a key in its search field answers that key, and after a press that press. */
const ANSWER_MS = 1000
const PRESS_ANSWER_MS = 400

const HEIR_MS = 400

/** Within both, a press belongs to the one before. */
const REPEAT_MS = 500
const REPEAT_PX = 5

let isPressing = false
/** What the first of several quick presses was aimed at. */
let aim: EventTarget | undefined
let lastPress: MouseEvent | undefined
let isRepeated = false

/** Whether what happens now is the doing of the user's press. */
export const isAskedFor = (): boolean => isPressing

/** Whatever stands here now is what the user means from here on. A page that had to be loaded says so itself. */
export const lookAnew = (): void => expectChange()

function notePress(): void {
  lookIfDue()
  noteScrollWish()
  isPressing = true
  // The next frame may come before the timer.
  expectChange()
  setTimeout(() => {
    isPressing = false
    expectChange(PRESS_ANSWER_MS)
  })
}

const isTarget = (node: EventTarget) => isPart(node) || (node instanceof Element && node.matches(CONTROLS))

/** The browser counts the presses of a hurried hand to three, and then begins anew. */
function noteCount(event: MouseEvent): void {
  const { timeStamp, screenX, screenY, detail } = event
  isRepeated =
    lastPress?.detail === 3 &&
    detail === 1 &&
    timeStamp - lastPress.timeStamp < REPEAT_MS &&
    Math.hypot(screenX - lastPress.screenX, screenY - lastPress.screenY) < REPEAT_PX
  lastPress = event
}

/** What has got the focus by itself, from a row that is gone, and when. */
let heir: { element: HTMLElement; since: number } | undefined

export function inheritFocus(element: HTMLElement): void {
  watchPresses()
  heir = { element, since: performance.now() }
  element.focus({ preventScroll: true })
}

/** It takes no key that was on its way to the former row, nor the space in what is written for a page that is yet to come. */
const isHeirHeld = (target: EventTarget | null) =>
  target === heir?.element && (isTyping() || performance.now() < heir.since + HEIR_MS)

/** A key presses the button that has the focus, wherever that has moved. */
function answerPress(event: MouseEvent): void {
  if (event.detail === 0) {
    if (isHeirHeld(event.target)) refuseClick(event)
    else if (event.type === 'click') notePress()
    return
  }
  noteHand(event)
  const target = event.composedPath().find(isTarget)
  if (event.type === 'mousedown') noteCount(event)
  if (event.detail === 1 && !isRepeated) aim = target
  lookIfDue()
  // The second half of a double click may act only on what the first was aimed at.
  if (target !== aim || isSettling(event)) refuseClick(event)
  else if (event.type === 'click') notePress()
}

let typedAt = -Infinity

/** Whether the user is in the middle of a number or a sentence, and so are the next keys, whatever has come meanwhile. */
export const isTyping = (): boolean => performance.now() < typedAt + SETTLING_MS

function answerKey(event: Event): void {
  // Browsers that fill in a form send such events without a key.
  if (!(event instanceof KeyboardEvent)) return
  const { key, ctrlKey, metaKey } = event
  // A space may have pressed a button.
  if (key.length === 1 && key !== ' ' && !ctrlKey && !metaKey) typedAt = performance.now()
  // With Ctrl, arrows lead to the next conversation or tab.
  if (key === 'Enter' || (key.startsWith('Arrow') && (ctrlKey || metaKey))) notePress()
  else if (/^Arrow|^Page|^Home$|^End$|^Tab$/.test(key)) noteScrollWish()
}

function answerInput({ target }: Event): void {
  if ((target as Element).matches('[role="searchbox"], [role="combobox"], [aria-activedescendant]'))
    expectChange(ANSWER_MS)
}

let isWatching = false

/** Once for each page; one without a list or the like does so with its first part. */
export function watchPresses(): void {
  if (isWatching) return
  isWatching = true
  document.addEventListener('mousedown', answerPress, true)
  document.addEventListener('click', answerPress, true)
  document.addEventListener('keydown', answerKey, true)
  document.addEventListener('input', answerInput, true)
  document.addEventListener('pointermove', noteHand, { capture: true, passive: true })
  document.addEventListener('wheel', noteScrollWish, { capture: true, passive: true })
  document.addEventListener('touchmove', noteScrollWish, { capture: true, passive: true })
  document.addEventListener('scroll', noteScroll, { capture: true, passive: true })
  // Whoever comes back to the page sees what has come meanwhile.
  document.addEventListener('visibilitychange', lookAnew)
}

/** The user ends the thing: whatever comes in its place can be used at once, but for what lies under the same press. */
export const expectEnd = (thing: string): void => noteEnd(thing, isPressing)

/** For what floats over the page, unless the user's press has just brought it. */
export function guardArrival(element: Element): void {
  watchPresses()
  if (!isPressing) settleArrival(element)
}

/**
 * The part is keyed by the thing that it names, or it would keep the focus for the next one. Without a name it is the thing.
 * With `.row` it is one of a list, and with `.brief`, too, of one that moves all the time. With `.floating` it comes by itself
 * over what is there.
 */
export const vActsOn: Directive<HTMLElement, unknown, 'row' | 'brief' | 'floating'> = {
  mounted(element, { value, modifiers }) {
    watchPresses()
    if (modifiers.floating) guardArrival(element)
    addPart(element, { thing: value ?? element, isRow: !!modifiers.row, isBrief: !!modifiers.brief })
  },
  updated(element, { value, oldValue, modifiers }) {
    if (value !== oldValue)
      addPart(element, { thing: value, isRow: !!modifiers.row, isBrief: !!modifiers.brief })
  },
  beforeUnmount: removePart,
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
