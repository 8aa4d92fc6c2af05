// The directive `acts-on`: buttons that have come by themselves, or act on something else by now, take no press for a moment. A
// hand may have been on its way to what was there before.
import type { Directive } from 'vue'
import { isAskedFor } from '#ui/kit/keys/user.ts'

/** For how long the buttons take no press. Whoever presses later has seen what is there. */
export const SETTLING_MS = 600

const timers = new WeakMap<Element, ReturnType<typeof setTimeout>>()

export function settle(element: HTMLElement): void {
  if (isAskedFor()) return
  element.dataset.settling = 'true'
  clearTimeout(timers.get(element))
  timers.set(
    element,
    setTimeout(() => delete element.dataset.settling, SETTLING_MS),
  )
}

/** The value says what the buttons in the element act on; in a list, together with the place there. */
export const vActsOn: Directive<HTMLElement, unknown> = {
  mounted: settle,
  updated(element, { value, oldValue }) {
    if (String(value) !== String(oldValue)) settle(element)
  },
}
