// The directive `tooltip`: explains an element while the pointer or the keyboard's focus is on it.
import type { Placement } from '@floating-ui/vue'
import type { Directive } from 'vue'
import { makeTooltipTrigger } from '#ui/kit/tooltips/tooltipTrigger.ts'

const SHOW_DELAY = 300

/** A text, or what gives it when the tooltip is due. Without one there is no tooltip. */
type Text = string | (() => string) | null | undefined | false
export type TooltipValue = Text | { content?: Text; disabled?: boolean }

const texts = new WeakMap<Element, () => string>()
const ends = new WeakMap<Element, () => void>()

function textOf(value: TooltipValue): string {
  if (typeof value === 'function') return value()
  if (!value || typeof value === 'string') return value || ''
  return value.disabled ? '' : textOf(value.content)
}

/** A button that shows only an icon is called by its tooltip, also by screen readers. */
function name(element: HTMLElement, value: TooltipValue): void {
  const isNamedByTooltip = element.dataset.namedByTooltip !== undefined
  const hasName = element.hasAttribute('aria-label') || element.hasAttribute('aria-labelledby')
  if (!isNamedByTooltip && (hasName || element.textContent.trim() || !element.matches('a, button, [role]')))
    return
  // The text is made only here, since most elements need none for their name, and some texts take long to make.
  const text = textOf(value)
  if (!text && !isNamedByTooltip) return
  element.dataset.namedByTooltip = ''
  element.ariaLabel = text
}

/** `v-tooltip.bottom="text"`: the first modifier is the side, the top when there is none. */
export const vOneTooltip: Directive<HTMLElement, TooltipValue> = {
  mounted(element, { value, modifiers }) {
    texts.set(element, () => textOf(value))
    const [placement] = Object.keys(modifiers) as Placement[]
    const content = () => texts.get(element)?.() ?? ''
    ends.set(element, makeTooltipTrigger(element, { content, delay: SHOW_DELAY, placement, onFocus: true }))
    name(element, value)
  },
  updated(element, { value, oldValue }) {
    if (value === oldValue) return
    texts.set(element, () => textOf(value))
    name(element, value)
  },
  beforeUnmount(element) {
    ends.get(element)?.()
  },
}
