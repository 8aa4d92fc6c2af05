// The keyboard inside a menu: arrows, Home, End and first letters move, Enter and Space choose, Tab leads out.
import { claimKey } from '#ui/kit/keys/claimKey.ts'
import { passOver } from '#ui/kit/keys/passOver.ts'
import { findTyped } from '#ui/kit/keys/typeAhead.ts'

/** Of a long menu: brings the items at one of its ends, or around the current one, into being. */
export type Reveal = (place: 'first' | 'last' | 'current') => Promise<void>

function itemsOf(menu: HTMLElement): HTMLElement[] {
  return [...menu.querySelectorAll<HTMLElement>('.base-dropdown-item:not(.is-disabled)')]
}

/** Swallows the release of the key that has chosen an item: what the choice has just opened must not get it. */
function swallowRelease(key: string): void {
  const swallow = (event: KeyboardEvent) => {
    if (event.key !== key || event.repeat) return
    window.removeEventListener('keydown', swallow, true)
    window.removeEventListener('keyup', swallow, true)
    // This is a new press, since the release came while the menu waited for its rows.
    if (event.type === 'keydown') return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  window.addEventListener('keydown', swallow, true)
  window.addEventListener('keyup', swallow, true)
}

/** Lasts until the items to which a key leads are there. The keys that come meanwhile wait for it, or they would be lost. */
let arrival: Promise<void> | undefined

/** Gives the focus to the first or the last item, which in a long menu has to be brought into being first. */
export async function focusEnd(menu: HTMLElement, end: 'first' | 'last', reveal?: Reveal): Promise<void> {
  await (arrival = reveal?.(end))
  arrival = undefined
  itemsOf(menu)
    .at(end === 'first' ? 0 : -1)
    ?.focus()
}

/** Where a menu begins, however it was opened: at the current choice, or at the first item where there is none. */
export async function focusStart(menu: HTMLElement, reveal?: Reveal): Promise<void> {
  await (arrival = reveal?.('current'))
  arrival = undefined
  const items = itemsOf(menu)
  const current = items.find((item) => item.matches('[aria-current="true"]:not([aria-checked])'))
  ;(current ?? items[0])?.focus()
}

/**
 * Answers a key that went down in a menu. A long menu holds only the items in view, which are all that letters find;
 * `reveal` brings those at one of its ends into being.
 */
export async function answerMenuKey(event: KeyboardEvent, menu: HTMLElement, reveal?: Reveal): Promise<void> {
  if (event.ctrlKey || event.metaKey || (!reveal && itemsOf(menu).length === 0)) return
  // A field among the items needs the other keys itself.
  if (document.activeElement?.matches('input, textarea') && !event.key.startsWith('Arrow')) return
  if (arrival && !['Tab', 'Escape'].includes(event.key)) {
    claimKey(event)
    await arrival
    return answerMenuKey(event, menu, reveal)
  }
  const items = itemsOf(menu)
  const focused = document.activeElement as HTMLElement
  const current = items.indexOf(focused)
  const labels = event.key.length === 1 ? items.map((item) => item.textContent.trim()) : []
  const found = items[findTyped(event, labels, current)]
  if (found) {
    claimKey(event)
    if (event.key === ' ') swallowRelease(event.key)
    found.focus()
    return
  }

  const go = (end: 'first' | 'last') => focusEnd(menu, end, reveal)
  switch (event.key) {
    case 'ArrowDown':
      claimKey(event)
      return current < 0 || current === items.length - 1 ? go('first') : items[current + 1]?.focus()
    case 'ArrowUp':
      claimKey(event)
      return current <= 0 ? go('last') : items[current - 1]?.focus()
    case 'Home':
    case 'End':
      claimKey(event)
      return go(event.key === 'Home' ? 'first' : 'last')
    case 'Enter':
    case ' ':
      claimKey(event)
      if (event.repeat || focused === menu || !menu.contains(focused)) return
      swallowRelease(event.key)
      focused.click()
      return
    case 'Tab':
      if (current >= 0) passOver(items.filter((item) => item !== focused))
      return
  }
}

/** Whether the pointer itself moved, and not the list below it, as when the keys scroll. */
export const hasMoved = ({ movementX, movementY }: PointerEvent) => movementX !== 0 || movementY !== 0

/** The pointer takes the menus' focus along, so that only one item looks chosen and the arrows go on from there. */
export function focusPointedItem(event: PointerEvent): void {
  if (!hasMoved(event)) return
  const item = (event.target as Element).closest<HTMLElement>('.base-dropdown-item:not(.is-disabled)')
  const focused = document.activeElement
  if (item && item !== focused && focused?.matches('[role="menu"], .base-dropdown-item'))
    item.focus({ preventScroll: true })
}
