// Whoever writes when the link is lost types on for a moment, though the screen has gone. The field that gets the keyboard
// back by itself gets these letters, too, or a customer would read "brn" for "brown".
import { watch } from 'vue'
import { focusedTextField } from '#ui/kit/keys/useKeyboardShortcut.ts'
import { store } from '#ui/state/store.ts'
import { isLinkLost } from '#ui/widgets/forms/formDraft.ts'

export function keepLettersInGap(): void {
  let isWriting = false
  /** Undefined while there is no gap. */
  let typed: string | undefined
  const forget = () => (typed = undefined)

  watch(isLinkLost, (isLost) => isLost && isWriting && (typed = ''), { flush: 'sync' })
  window.addEventListener('keydown', ({ key, ctrlKey, metaKey }) => {
    if (typed === undefined || focusedTextField()) return
    if (key === 'Tab' || ctrlKey || metaKey) forget()
    else if (key === 'Backspace') typed = typed.slice(0, -1)
    else if (key.length === 1) typed += key
  })
  window.addEventListener('pointerdown', forget)
  window.addEventListener('focusin', () => {
    const field = focusedTextField()
    // The new sign-in has the focus while it runs.
    if (!field && typed !== undefined) return
    // A form that asks for a password isn't what the user was writing in.
    const letters = store.getters.isUserAuthenticated && typed
    forget()
    isWriting = field !== null
    // oxlint-disable-next-line typescript/no-deprecated -- as if they were typed, so that undo and drafts know of them
    if (letters) document.execCommand('insertText', false, letters)
  })
}
