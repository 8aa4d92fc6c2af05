// Keeps the keyboard in a part of a screen when the control that had the focus has gone: a row that was removed, a button
// that was for one use.
import { onBeforeUpdate, onUpdated, type Ref } from 'vue'
import { focusableElements } from '#ui/kit/keys/focusableElements.ts'

/** For the component that draws the part. What has moved up to the place of the control gets the focus. */
export function useKeptFocus(part: Readonly<Ref<HTMLElement | null>>): void {
  let place = -1
  onBeforeUpdate(() => {
    const focused = document.activeElement as HTMLElement
    place = part.value?.contains(focused) ? focusableElements(part.value).indexOf(focused) : -1
  })
  onUpdated(() => {
    if (place < 0 || document.activeElement !== document.body) return
    const controls = focusableElements(part.value)
    ;(controls[place] ?? controls.at(-1))?.focus()
  })
}
