// The keys of a filter pop-over: Enter applies, Escape closes and does nothing else.
import { useEscapeKey } from '#ui/kit/keys/useEscapeKey.ts'
import { useKeyboardShortcut } from '#ui/kit/keys/useKeyboardShortcut.ts'

/** An editor that empties its text first subscribes to Escape after this. */
export function useGlobalTableKeydownHandler(applyFilter: () => void, closeFilter: () => void): void {
  useKeyboardShortcut(
    'Enter',
    (event) => {
      // A button and a day of the calendar act by themselves.
      if (event.target instanceof Element && event.target.closest('button, [role="gridcell"]')) return
      // The focus returns to the filter button, which the same press would click.
      event.preventDefault()
      applyFilter()
    },
    { allowInInputs: true, preventDefault: false },
  )
  useEscapeKey(closeFilter)
}
