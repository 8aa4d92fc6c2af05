// What a button does that is disabled while it has the focus, as by its own press. A browser would take the focus away, and
// the keyboard would start anew at the top of the page.

/**
 * Asked whenever the button is drawn. With the focus it is only marked as disabled, until it is drawn again without the focus.
 */
export const hasFocus = (button: HTMLElement | null): boolean => button?.matches(':focus') ?? false

/** Stops a click on a button that is only marked as disabled, so that it doesn't submit the form either. */
export function refuseClick(event: Event): void {
  event.preventDefault()
  event.stopImmediatePropagation()
}
