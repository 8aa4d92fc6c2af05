// Keeps a screen that appears late, as one does after a restart, from taking the keys of a user who is typing already.
import { onScopeDispose } from 'vue'
import { focusedTextField } from '#ui/kit/keys/useKeyboardShortcut.ts'

const holders = new Set<() => boolean>()

/** For a field that stands above all screens: the keyboard is its own while the condition holds. */
export function holdFocus(condition: () => boolean): void {
  holders.add(condition)
  onScopeDispose(() => holders.delete(condition))
}

/** Whether the user is in the middle of a text. */
export function isWriting(): boolean {
  const field = focusedTextField()
  return !!(field && 'value' in field ? field.value : field?.textContent)
}

/** Asked by whatever takes the focus only because it has appeared. */
export const isFocusHeld = (): boolean => [...holders].some((condition) => condition())
