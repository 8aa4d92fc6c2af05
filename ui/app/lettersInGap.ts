// Whoever writes when the link is lost types on for a moment, though the screen has gone. The same field gets the keyboard
// back with these letters, or a customer would read "brn" for "brown", and a colleague what was meant for the search.
import { effectScope, watch } from 'vue'
import { holdFocus } from '#ui/kit/keys/user.ts'
import { focusedTextField } from '#ui/kit/keys/useKeyboardShortcut.ts'
import { store } from '#ui/state/store.ts'
import { isLinkLost } from '#ui/widgets/forms/formDraft.ts'

/**
 * The name by which a field is known again on the new screen. Digits are left out of its id, since some ids are counted
 * on. The description of a message's field says who gets the message, and the name of one for notes whom they are about:
 * somebody else's may have taken its place.
 */
function nameOf(field: HTMLElement): string {
  const labels = 'labels' in field ? [...(field.labels as NodeListOf<HTMLElement>)] : []
  const about = ['aria-description', 'name'].map((name) => field.getAttribute(name))
  const says = [field.ariaLabel, ...labels.map((label) => label.textContent)]
  return [field.id.replaceAll(/\d/g, ''), ...about, ...says].join('|')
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
  /** The field in which the user was writing, once it is back. A form that asks for a password isn't that. */
  const formerField = () =>
    typed !== undefined && store.getters.isUserAuthenticated ? fieldCalled(writtenIn) : undefined

  window.addEventListener('keydown', ({ key, ctrlKey, metaKey }) => {
    if (typed === undefined || focusedTextField()) return
    const isLetter = key.length === 1
    if (key === 'Tab' || ctrlKey || metaKey) forget()
    // A form that shows late doesn't take the focus. This key brings it there, and is typed there, too.
    else if (isLetter || key === 'Backspace') {
      formerField()?.focus()
      if (!focusedTextField()) typed = isLetter ? typed + key : typed.slice(0, -1)
    }
  })
  window.addEventListener('pointerdown', () => {
    // Whoever presses "Save" in a form that has shown late saves the letters, too.
    if (typed) formerField()?.focus({ preventScroll: true })
    forget()
  })
  window.addEventListener('focusin', () => {
    if (typed === undefined) return
    const field = focusedTextField()
    const former = formerField()
    const isSame = former && field && nameOf(field) === writtenIn
    if (former && !isSame) {
      former.focus()
      // It may be disabled for another moment, and nothing else is to take the letters.
      if (document.activeElement !== former) field?.blur()
      return
    }
    // The view of the new sign-in has the focus, and then the screen, until its fields are there.
    if (!field) return
    const letters = typed
    forget()
    if (!isSame) return
    returnedTo = field
    // oxlint-disable-next-line typescript/no-deprecated -- as if they were typed, so that undo and drafts know of them
    if (letters) document.execCommand('insertText', false, letters)
  })
}
