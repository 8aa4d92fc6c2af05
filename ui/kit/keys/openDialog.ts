// Whether a modal dialog covers the page, and has its keys.
export const isDialogOpen = (): boolean =>
  document.querySelector('.base-dialog-backdrop:not([inert])') !== null
