// Only one menu is open at a time: whoever opens one says so, and all others close.

/** Every floating drop-down carries this class, and closes on the event of the same origin. */
export const DROPDOWN_POPPER = 'base-dropdown-popper'
export const DROPDOWN_OPEN = 'base-dropdown-open'
export const DROPDOWN_CLOSE = 'base-dropdown-close'

function closeAllBaseDropdownMenus(): void {
  for (const popper of document.querySelectorAll(`.${DROPDOWN_POPPER}`))
    popper.dispatchEvent(new CustomEvent(DROPDOWN_CLOSE))
}

const otherMenus = new Set<() => void>()

/** For a kind of menu that the kit doesn't know. */
export function onHideAllMenus(hide: () => void): void {
  otherMenus.add(hide)
}

/** Closes every open menu of the page. */
export function hideAllMenus(): void {
  closeAllBaseDropdownMenus()
  for (const hide of otherMenus) hide()
}

window.addEventListener(DROPDOWN_OPEN, hideAllMenus)
window.addEventListener('resize', hideAllMenus)
