// Whoever writes when the link is lost types on for a moment, though the screen has gone. The same field gets the keyboard
// back with these letters, or a customer would read "brn" for "brown", and a colleague what was meant for the search.
import { effectScope, watch } from 'vue'
import { holdFocus } from '#ui/kit/keys/user.ts'
import { focusedTextField } from '#ui/kit/keys/useKeyboardShortcut.ts'
import { store } from '#ui/state/store.ts'
import { isLinkLost } from '#ui/widgets/forms/formDraft.ts'

/**
 * The name by which a field is known again on the new screen. Digits are left out of its id, since some ids are counted
 * on.
 */
function nameOf(field: HTMLElement): string {
  const labels = 'labels' in field ? [...(field.labels as NodeListOf<HTMLElement>)] : []
  return [field.id.replaceAll(/\d/g, ''), field.ariaLabel, ...labels.map((label) => label.textContent)].join(
    '|',
  )
}

const fieldCalled = (name: string) =>
  [...document.querySelectorAll<HTMLElement>('input, textarea, [contenteditable]')].find(
    (field) => nameOf(field) === name,
  )

export function keepLettersInGap(): void {
  let writtenIn = ''
  /** The letters that were typed in the gap; undefined while there is none. */
  let typed: string | undefined
  const forget = () => (typed = undefined)
  /** The field that has the keyboard back, until the user turns to something else. */
  let returnedTo: Element | null = null
  effectScope(true).run(() => holdFocus(() => returnedTo !== null && returnedTo === document.activeElement))

  function begin(isLost: boolean): void {
    const field = isLost && focusedTextField()
    if (field) [writtenIn, typed] = [nameOf(field), '']
  }
  watch(isLinkLost, begin, { flush: 'sync' })
  function turnAway(event: PointerEvent | KeyboardEvent): void {
    const { ctrlKey, metaKey, altKey } = event
    if (!('key' in event) || ctrlKey || metaKey || altKey || /^(?:Enter|Escape|Tab|Arrow)/.test(event.key))
      returnedTo = null
  }
  window.addEventListener('pointerdown', turnAway, { capture: true })
  window.addEventListener('keydown', turnAway, { capture: true })
  window.addEventListener('keydown', ({ key, ctrlKey, metaKey }) => {
    if (typed === undefined || focusedTextField()) return
    if (key === 'Tab' || ctrlKey || metaKey) forget()
    else if (key === 'Backspace') typed = typed.slice(0, -1)
    else if (key.length === 1) typed += key
  })
  window.addEventListener('pointerdown', forget)
  window.addEventListener('focusin', () => {
    const field = focusedTextField()
    // While the new sign-in runs, its view has the focus.
    if (!field && typed !== undefined) return
    // A form that asks for a password isn't what the user was writing in.
    const isBack = field && typed !== undefined && store.getters.isUserAuthenticated
    const isSame = isBack && nameOf(field) === writtenIn
    const former = isBack && !isSame ? fieldCalled(writtenIn) : undefined
    if (former) {
      former.focus()
      return
    }
    const letters = isSame && typed
    if (isSame) returnedTo = field
    forget()
    // oxlint-disable-next-line typescript/no-deprecated -- as if they were typed, so that undo and drafts know of them
    if (letters) document.execCommand('insertText', false, letters)
  })
}
