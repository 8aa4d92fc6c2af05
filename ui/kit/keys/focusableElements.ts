// What Tab finds in a dialog or a pop-over.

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

/** For a listener on a pop-over: whether this press of Tab leads out of it. */
export function isTabOut({ currentTarget, shiftKey }: KeyboardEvent): boolean {
  const elements = focusableElements(currentTarget as Element)
  return document.activeElement === (shiftKey ? elements[0] : elements.at(-1))
}
