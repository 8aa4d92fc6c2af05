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
      element.checkVisibility() && !element.closest('[inert]') && !isPassedRadio(element),
  )
}

/** Of the radio buttons of one name Tab finds only the chosen one. */
function isPassedRadio(element: HTMLElement): boolean {
  if (!(element instanceof HTMLInputElement) || element.type !== 'radio' || element.checked) return false
  const group = (element.form ?? document).querySelectorAll<HTMLInputElement>('input[type="radio"]:checked')
  return [...group].some(({ name }) => name === element.name)
}

/** For what is about to go: if it has the focus, the control before it gets it. */
export function leaveFocus(leaving: Element | null): void {
  const { activeElement } = document
  if (!(activeElement instanceof HTMLElement) || !leaving?.contains(activeElement)) return
  const elements = focusableElements(document.body)
  const before = elements.slice(0, Math.max(0, elements.indexOf(activeElement)))
  before.findLast((element) => !leaving.contains(element))?.focus()
}

/** For a layer that hears Tab: whether this press leads out of it. */
export function isTabOut({ currentTarget, target, shiftKey }: KeyboardEvent): boolean {
  const next = shiftKey ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING
  return !focusableElements(currentTarget as Element).some(
    (element) => (target as Element).compareDocumentPosition(element) & next,
  )
}

/** For a pop-over that hears Tab: the press that would lead out of it closes it instead. */
export function closeAtEnd(event: KeyboardEvent, close: () => void): void {
  if (!isTabOut(event)) return
  event.preventDefault()
  close()
}
