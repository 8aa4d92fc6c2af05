// The arrow keys, Home and End among controls that stand in a line.
import { claimKey } from '#ui/kit/keys/claimKey.ts'

const ARROWS = { row: ['ArrowLeft', 'ArrowRight'], column: ['ArrowUp', 'ArrowDown'] } as const

/** Keys with a modifier are left to the page's shortcuts. */
export function moveFocus(event: KeyboardEvent, controls: HTMLElement[], line: keyof typeof ARROWS): void {
  const at = controls.indexOf(event.target as HTMLElement)
  const [back, forth] = ARROWS[line]
  const to = { [back]: at - 1, [forth]: at + 1, Home: 0, End: controls.length - 1 }[event.key]
  if (at < 0 || to === undefined || event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return
  claimKey(event)
  controls[to]?.focus()
}
