// The directive `visible`: hides an element and keeps its place.
import type { Directive } from 'vue'

const apply = (element: HTMLElement, { value }: { value: unknown }) => {
  element.style.visibility = value ? 'visible' : 'hidden'
}

export const vVisible: Directive<HTMLElement, unknown> = { mounted: apply, updated: apply }
