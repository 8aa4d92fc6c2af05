// Whether a modal dialog covers the page, and has its keys.

/** The dialog in front. */
export const openDialog = (): Element | undefined =>
  [...document.querySelectorAll('.base-dialog-backdrop:not([inert])')].at(-1)

export const isDialogOpen = (): boolean => openDialog() !== undefined
