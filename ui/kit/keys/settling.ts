// What has just come to where something else was: it takes no press yet, and looks so.
import { holds, type Point } from '#ui/kit/keys/boxes.ts'

export const SETTLING_MS = 1200
/** What floats in over the page, or comes all the time as messages do: whoever presses later than that has seen it. */
export const BRIEFLY_MS = 400
const RELEASE_EVERY_MS = 200

export const CONTROLS = 'a, button, [role="button"], [role="option"], [data-row-command]'
/** To open a row does no harm. */
const COMMANDS = `:is(${CONTROLS}):not([data-row-button])`

/** Only its commands, or the whole element. */
const settling = new Map<Element, { until: number; isWhole: boolean; isBrief: boolean }>()

function release(): void {
  const now = performance.now()
  for (const [element, { until }] of settling)
    if (until <= now) {
      settling.delete(element)
      element.removeAttribute('data-settling')
    }
  if (settling.size > 0) setTimeout(release, RELEASE_EVERY_MS)
}

export function settle(element: Element, isWhole: boolean, ms = SETTLING_MS): void {
  if (settling.size === 0) setTimeout(release, RELEASE_EVERY_MS)
  const former = settling.get(element)
  const mark = {
    until: Math.max(performance.now() + ms, former?.until ?? 0),
    isWhole: isWhole || !!former?.isWhole,
    isBrief: ms === BRIEFLY_MS && former?.isBrief !== false,
  }
  settling.set(element, mark)
  element.setAttribute('data-settling', mark.isBrief ? 'briefly' : mark.isWhole ? 'whole' : 'commands')
}

const controlsOf = (element: Element, selector: string): Element[] => [
  ...(element.matches(selector) ? [element] : []),
  ...element.querySelectorAll(selector),
]

/** Of the element, whatever lies above it. */
export const controlAt = (element: Element, point: Point): Element | undefined =>
  controlsOf(element, CONTROLS).find((control) => holds(control.getBoundingClientRect(), point))

/** Whether the press lands there. It may fall through to what is around it. */
export const isSettling = ({ target, clientX: x, clientY: y }: MouseEvent): boolean =>
  [...settling].some(
    ([element, { isWhole }]) =>
      (element.contains(target as Node) || (target as Node).contains(element)) &&
      (isWhole ? [element] : controlsOf(element, COMMANDS)).some((dead) =>
        holds(dead.getBoundingClientRect(), { x, y }),
      ),
  )
