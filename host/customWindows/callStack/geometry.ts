// Where the call stack stands in the area that a display leaves to windows.
import type { Point, Rectangle } from 'electron'
import { state } from '#host/main/state.ts'
import { stepsOfProfile } from '#host/main/windows/windowBounds.ts'

export const WINDOW_WIDTH = 300
export const WINDOW_MIN_HEIGHT = 130
export const WINDOW_INITIAL_HEIGHT = 200
/** The distance from the right and bottom edges at the stack's usual place. */
const SCREEN_EDGE_MARGIN = 20
/** The distance that a growing stack keeps from the top and bottom edges. */
const SCREEN_EDGE_PADDING = 10

/**
 * The stack's usual place, in the bottom right corner. Another profile's stack stands to the left of it: the two may be
 * calling each other.
 */
export function homePosition(area: Rectangle, height = WINDOW_MIN_HEIGHT): Point {
  const column = WINDOW_WIDTH + SCREEN_EDGE_MARGIN
  const others = area.width < 3 * column ? 1 : 2
  return {
    x: Math.round(area.x + area.width - column * (1 + stepsOfProfile(state.profile, others))),
    y: Math.round(area.y + area.height - height - SCREEN_EDGE_MARGIN),
  }
}

/** The head of the stack stays where it is, and goes up only as far as the bottom edge makes it. */
export function keptInside(bounds: Rectangle, area: Rectangle): Rectangle {
  const lowest = area.y + area.height - SCREEN_EDGE_PADDING - bounds.height
  return bounds.y > lowest ? { ...bounds, y: Math.max(area.y + SCREEN_EDGE_PADDING, lowest) } : bounds
}

export const centreOf = ({ x, y, width, height }: Rectangle): Point => ({
  x: Math.round(x + width / 2),
  y: Math.round(y + height / 2),
})

export const overlaps = (a: Rectangle, b: Rectangle): boolean =>
  a.x < b.x + b.width && a.x + a.width > b.x && a.y < b.y + b.height && a.y + a.height > b.y
