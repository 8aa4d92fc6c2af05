// What a button does that is disabled while it has the focus, as by its own press. A browser would take the focus away, and
// the keyboard would start anew at the top of the page.

/** Asked at each drawing: the button then only says that it is disabled, until it is drawn again without the focus. */
export const hasFocus = (button: HTMLElement | null): boolean => button?.matches(':focus') ?? false

/** Its clicks go nowhere, nor do they submit its form. */
export function refuseClick(event: Event): void {
  event.preventDefault()
  event.stopImmediatePropagation()
}
