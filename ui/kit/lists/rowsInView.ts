// Keeps the row that is open, or at which the keyboard is, in view when the window gets lower.

const ROWS = '.list-row:has([aria-current]), .table-row.selected, :is(.list-row, .table-row):focus-within'

function scrollerOf(row: Element): Element | null {
  let parent = row.parentElement
  while (parent && !/auto|scroll/.test(getComputedStyle(parent).overflowY)) parent = parent.parentElement
  return parent
}

export function keepRowsInView(): void {
  let height = window.innerHeight
  window.addEventListener('resize', () => {
    const lost = height - window.innerHeight
    height = window.innerHeight
    if (lost <= 0) return
    for (const row of document.querySelectorAll(ROWS)) {
      const scroller = scrollerOf(row)
      if (!scroller) continue
      const below = row.getBoundingClientRect().bottom - scroller.getBoundingClientRect().bottom
      // A row that was further down was out of view before.
      if (below > 0 && below <= lost) scroller.scrollTop += below
    }
  })
}
