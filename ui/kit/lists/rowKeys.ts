// The keys in a list of `ListRow`s.
import { moveFocus } from '#ui/kit/keys/moveFocus.ts'
import { passOver } from '#ui/kit/keys/passOver.ts'

export function answerRowKey(event: KeyboardEvent): void {
  const row = event.currentTarget as HTMLElement
  const list = row.closest('.virtual-rows, ul, ol, [role="list"]') ?? row.parentElement
  if (!list) return
  if (event.key !== 'Tab')
    moveFocus(event, [...list.querySelectorAll<HTMLElement>('[data-row-button]')], 'column')
  else if (list.matches('.virtual-rows')) passOverOtherRows(list, row)
}

/** Tab goes through the row's own commands and then out of a long list, not through thousands of rows. */
export const passOverOtherRows = (list: Element, row: Element): void =>
  passOver([...list.children].filter((other) => !other.contains(row)))
