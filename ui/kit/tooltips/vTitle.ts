// The directive `title`: shows a text that is cut off in full, and nothing where it fits.
import type { Directive } from 'vue'
import { makeTooltipTrigger } from '#ui/kit/tooltips/tooltipTrigger.ts'

const DELAY = 500

const texts = new WeakMap<Element, string>()
const ends = new WeakMap<Element, () => void>()

/** Whether the element has less room than its text needs. */
function checkOverflow(element: Element): boolean {
  return element.clientWidth < element.scrollWidth
}

/** An element's own text while it is cut off, for tooltips. */
export function cutText(element: Element | null): string {
  return element && checkOverflow(element) ? element.textContent.trim() : ''
}

export const vTitle: Directive<HTMLElement, string | null | undefined> = {
  mounted(element, { value }) {
    texts.set(element, value ?? '')
    // Measured when it is needed: thousands of rows in a list don't each watch their size.
    const content = () => (checkOverflow(element) ? (texts.get(element) ?? '') : '')
    ends.set(element, makeTooltipTrigger(element, { content, delay: DELAY }))
  },
  updated(element, { value }) {
    texts.set(element, value ?? '')
  },
  beforeUnmount(element) {
    ends.get(element)?.()
  },
}
