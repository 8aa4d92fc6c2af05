// What the user is doing. Whatever changes by itself asks here first:
//
// | before it …                                        | it asks        |
// | -------------------------------------------------- | -------------- |
// | takes the focus, only because it has appeared      | `isFocusHeld`  |
// | takes the place of a screen                        | `isScreenHeld` |
// | selects or opens something else, or takes the keys | `isWriting`    |
// | counts a change as one that has come by itself     | `isAskedFor`   |
import { onScopeDispose } from 'vue'
import { focusedTextField } from '#ui/kit/keys/useKeyboardShortcut.ts'

const focusHolders = new Set<() => boolean>()
const screenHolders = new Set<() => boolean>()

function hold(holders: Set<() => boolean>, condition: () => boolean): void {
  holders.add(condition)
  onScopeDispose(() => holders.delete(condition))
}

const isHeld = (holders: Set<() => boolean>) => [...holders].some((condition) => condition())

/** For a field that stands above all screens: the keyboard is its own while the condition holds. */
export const holdFocus = (condition: () => boolean): void => hold(focusHolders, condition)
export const isFocusHeld = (): boolean => isHeld(focusHolders)

/** For a screen with something to fill in: it stays while the condition holds, whatever else comes. */
export const holdScreen = (condition: () => boolean): void => hold(screenHolders, condition)
export const isScreenHeld = (): boolean => isHeld(screenHolders)

/** Whether the user is in the middle of a text. A frame can't be asked for its text, and counts as one. */
export function isWriting(): boolean {
  if (document.activeElement instanceof HTMLIFrameElement) return true
  const field = focusedTextField()
  return !!(field && 'value' in field ? field.value : field?.textContent)
}

let isActing = false

/** Whether what happens now is the doing of the user, who has just pressed, typed or scrolled. */
export const isAskedFor = (): boolean => isActing

function noteAct(): void {
  isActing = true
  setTimeout(() => (isActing = false))
}

/** To be called once for each page. */
export function watchUser(): void {
  for (const type of ['mousedown', 'click', 'keydown', 'input', 'scroll'])
    document.addEventListener(type, noteAct, { capture: true, passive: true })
}
