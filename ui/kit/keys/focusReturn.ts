// Where the keyboard goes on when a menu, a dialog or a notice over the page closes.
import type { Directive } from 'vue'

/**
 * What had the focus before each layer opened, and who takes it where that has gone: the part of the page that keeps it,
 * then, where it was in a layer too, what had the focus before that one.
 */
const origins = new WeakMap<Element, readonly Element[]>()

/** The same of the last menu, as long as nothing has had the focus since. */
let passedOn: readonly Element[] = []

/** Remembers for a layer that opens what has the focus now. */
export function rememberFocus(layer: Element, focused: Element | null): void {
  if (focused && focused !== document.body) {
    let around: Element | null = focused
    while (around && !origins.has(around)) around = around.parentElement
    const keeper = focused.closest('[data-keeps-focus]')
    origins.set(layer, [focused, ...(keeper ? [keeper] : []), ...((around && origins.get(around)) ?? [])])
  } else {
    // A dialog that had to be loaded comes when the menu that asked for it is going or gone.
    const leaving = document.querySelector('.floating-box[inert]')
    origins.set(layer, (leaving && origins.get(leaving)) ?? passedOn)
  }
}

const isThere = (element: Element) => element.isConnected && !element.closest('[inert]')

/**
 * What had the focus before the layer; where that was an item of a menu since gone, what opened the menu. The screen itself,
 * where it has changed behind the layer.
 */
function originOf(layer: Element): HTMLElement | null {
  const former = origins.get(layer)
  const origin =
    former?.find(isThere) ??
    (former?.length && [...document.querySelectorAll('[data-keeps-focus="screen"]')].find(isThere))
  return origin instanceof HTMLElement ? origin : null
}

let isReturning = false

/** For a field that does something when it gets the focus: this time the user hasn't come to it. */
export const isFocusReturning = (): boolean => isReturning

function giveBack(origin: HTMLElement | null, options?: FocusOptions): void {
  isReturning = true
  origin?.focus(options)
  isReturning = false
}

export function returnFocus(layer: Element): void {
  giveBack(originOf(layer))
}

/** The directive `return-focus`, for what floats over the page and has opened by itself, such as a notice. */
export const vReturnFocus: Directive<HTMLElement> = {
  mounted(layer) {
    layer.addEventListener('focusin', ({ relatedTarget }) => {
      const from = relatedTarget as Element | null
      if (!layer.contains(from)) rememberFocus(layer, from)
    })
  },
  beforeUnmount(layer) {
    if (layer.contains(document.activeElement)) returnFocus(layer)
  },
}

/** Nothing gets the focus, but the next Tab goes on from where the layer was opened. */
export function continueFromOrigin(layer: Element): void {
  if (document.activeElement !== document.body) return
  const origin = originOf(layer)
  giveBack(origin, { preventScroll: true })
  origin?.blur()
  passedOn = origins.get(layer) ?? []
  document.addEventListener('focusin', () => (passedOn = []), { once: true })
}
