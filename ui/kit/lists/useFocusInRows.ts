// Keeps the keyboard in a list whose rows move and go. Each row's element carries its `data-index`.
import { onBeforeUpdate, onUpdated, type Ref } from 'vue'
import { focusableElements } from '#ui/kit/keys/focusableElements.ts'

/** @param isActive asked when the rows have changed */
export function useFocusInRows(list: Readonly<Ref<HTMLElement | null>>, isActive = () => true): void {
  let focused: HTMLElement | undefined

  /** What gets the focus in place of a control whose row has gone: the row that stands there now, or the last one before. */
  function heir(gone: HTMLElement): HTMLElement | undefined {
    const index = Number(gone.closest<HTMLElement>('[data-index]')?.dataset.index)
    const rows = [...(list.value?.querySelectorAll<HTMLElement>('[data-index]') ?? [])]
    const row = rows.findLast((candidate) => Number(candidate.dataset.index) <= index)
    return row?.tabIndex === 0 ? row : focusableElements(row)[0]
  }

  onBeforeUpdate(() => {
    const { activeElement } = document
    focused =
      activeElement instanceof HTMLElement && list.value?.contains(activeElement) ? activeElement : undefined
  })
  onUpdated(() => {
    if (!focused || document.activeElement !== document.body || !isActive()) return
    // An element that is moved among its siblings loses the focus, too.
    if (focused.isConnected) focused.focus({ preventScroll: true })
    else heir(focused)?.focus({ preventScroll: true })
  })
}
