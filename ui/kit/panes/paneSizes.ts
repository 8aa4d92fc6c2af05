// How the panes of a stack share its height. Sizes are percentages and aim at a total of 100.

export interface Pane {
  /** The pane component's own id. */
  id: string
  el: HTMLElement | null
  min: number
  max: number
  /** What the page asked for, within the limits; null when it left the size open. */
  givenSize: number | null
  size: number
  index: number
}

const total = (panes: readonly Pane[]) => panes.reduce((sum, { size }) => sum + size, 0)
const totalMin = (panes: readonly Pane[]) => panes.reduce((sum, { min }) => sum + min, 0)

export const limit = (size: number, { min, max }: { min: number; max: number }) =>
  Math.max(min, Math.min(max, size))

function shrink(panes: readonly Pane[]): void {
  for (const pane of panes) pane.size = pane.min
}

/**
 * Moves the splitter below the pane at `at` to a position in the stack. A neighbour that can't shrink any further
 * pushes the next one that can.
 */
export function moveSplitter(panes: readonly Pane[], at: number, position: number): void {
  let above = panes[at]
  let below = panes[at + 1]
  if (!above || !below) return
  let sumAbove = total(panes.slice(0, at))
  let sumBelow = total(panes.slice(at + 2))
  let pushedAbove = 0
  let pushedBelow = 0

  if (above.max < 100 && position >= above.max + sumAbove) {
    above.size = above.max
    below.size = Math.max(0, 100 - above.max - sumAbove - sumBelow)
    return
  }
  if (below.max < 100 && position <= 100 - (below.max + sumBelow)) {
    below.size = below.max
    above.size = Math.max(0, 100 - below.max - sumAbove - sumBelow)
    return
  }
  if (position < sumAbove + above.min) {
    const next = panes.slice(0, at).findLast(({ size, min }) => size > min)
    const pushed = panes.slice(next ? next.index + 1 : 0, at + 1)
    shrink(pushed)
    if (!next) {
      below.size = 100 - totalMin(pushed) - sumBelow
      return
    }
    pushedAbove = totalMin(pushed)
    above = next
    sumAbove = total(panes.slice(0, next.index))
  }
  if (position > 100 - sumBelow - below.min) {
    const next = panes.slice(at + 2).find(({ size, min }) => size > min)
    // With nowhere left to push to, the last pane keeps the size that it has.
    const pushed = panes.slice(at + 1, next ? next.index : -1)
    shrink(pushed)
    if (!next) {
      above.size = 100 - sumAbove - total(panes.slice(above.index + 1))
      return
    }
    pushedBelow = totalMin(pushed)
    below = next
    sumBelow = total(panes.slice(next.index + 1))
  }
  above.size = limit(position - sumAbove - pushedAbove, above)
  below.size = limit(100 - position - sumBelow - pushedBelow, below)
}

/** Gives a pane all the room that the others can spare. */
export function maximise(panes: readonly Pane[], at: number): void {
  const pane = panes[at]
  if (!pane) return
  const others = panes.filter((other) => other !== pane)
  shrink(others)
  pane.size = pane.max - totalMin(others)
}

/** Shares the room anew after a pane has come or gone. */
export function rebalance(panes: readonly Pane[], added?: Pane): void {
  const given = added?.givenSize ?? null
  const share = given === null ? 100 / panes.length : (100 - given) / (panes.length - 1)
  for (const pane of panes) if (pane !== added || given === null) pane.size = limit(share, pane)
}

/** The sizes at the start: panes that left theirs open share what the others leave. */
export function shareOut(panes: readonly Pane[]): void {
  const full = new Set(panes.filter(({ size, max }) => size >= max))
  const empty = new Set(panes.filter(({ size, min }) => size <= min))
  const left = 100 - total(panes)
  if (left <= 0.1) return
  const open = panes.filter(({ givenSize }) => givenSize === null)
  for (const pane of open) pane.size = limit(left / open.length, pane)
  const stillLeft = 100 - total(panes)
  if (stillLeft > 0.1) readjust(panes, stillLeft, full, empty)
}

function readjust(panes: readonly Pane[], amount: number, full: Set<Pane>, empty: Set<Pane>): void {
  const share = amount / (panes.length - full.size)
  let left = amount
  for (const pane of panes) {
    if ((left > 0 ? full : empty).has(pane)) continue
    const size = limit(pane.size + share, pane)
    left -= size - pane.size
    pane.size = size
  }
}
