// A key that a control answers is the control's alone.

/** Neither the browser nor a shortcut of the page takes the press too. */
export function claimKey(event: KeyboardEvent): void {
  event.preventDefault()
  event.stopPropagation()
}
