// What Tab finds on the page, in a dialog or in a pop-over.

const focusable = [
  'a[href]',
  ...['button', 'input', 'select', 'textarea'].map((tag) => `${tag}:not(:disabled)`),
  '[tabindex]',
]
  .map((selector) => `${selector}:not([tabindex="-1"])`)
  .join()

export function focusableElements(root?: Element | null): HTMLElement[] {
  return [...(root?.querySelectorAll<HTMLElement>(focusable) ?? [])].filter(
    (element) =>
      // While Tab is pressed in a long list, its other rows are inert.
      element.checkVisibility() && !element.closest('[inert]'),
  )
}

/** For what is about to go: if it has the focus, the control before it gets it. */
export function leaveFocus(leaving: Element | null): void {
  const { activeElement } = document
  if (!(activeElement instanceof HTMLElement) || !leaving?.contains(activeElement)) return
  const elements = focusableElements(document.body)
  const before = elements.slice(0, Math.max(0, elements.indexOf(activeElement)))
  before.findLast((element) => !leaving.contains(element))?.focus()
}

/** For a pop-over that hears Tab: the press that would lead out of it closes it instead. */
export function closeAtEnd(event: KeyboardEvent, close: () => void): void {
  const elements = focusableElements(event.currentTarget as Element)
  if (document.activeElement !== (event.shiftKey ? elements[0] : elements.at(-1))) return
  event.preventDefault()
  close()
}
