// Keeps what comes by itself from taking the keys, or the screen, of a user who is in the middle of something.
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

/** For a screen with something to fill in: it stays while the condition holds, whatever else comes. */
export const holdScreen = (condition: () => boolean): void => hold(screenHolders, condition)

/** Whether the user is in the middle of a text. What is in a frame can't be asked. */
export function isWriting(): boolean {
  if (document.activeElement instanceof HTMLIFrameElement) return true
  const field = focusedTextField()
  return !!(field && 'value' in field ? field.value : field?.textContent)
}

/** Asked by whatever takes the focus only because it has appeared. */
export const isFocusHeld = (): boolean => isHeld(focusHolders)

/** Asked by whatever takes the place of a screen without being asked for. */
export const isScreenHeld = (): boolean => isHeld(screenHolders)
