// Where windows open. On Linux the window manager puts its title bar above the place that a window asks for.
import { beforeEach, expect, test, vi } from 'vitest'
import { displays } from '#host/customWindows/testing/electron.ts'
import { getInitialWindowBounds, inTheMiddle } from '#host/main/windows/windowBounds.ts'

vi.mock('electron', () => import('#host/customWindows/testing/electron.ts'))

const [bar, edge] = process.platform === 'linux' ? [40, 6] : [0, 0]

beforeEach(() => {
  displays.splice(
    0,
    displays.length,
    { id: 1, workArea: { x: 0, y: 0, width: 1920, height: 1040 } },
    { id: 2, workArea: { x: 1920, y: 0, width: 1280, height: 1024 } },
  )
})

test.each([
  ['at the edge of the first display', { x: 0, y: bar, width: 900, height: 600 }, true],
  ['on the second display', { x: 2000, y: 30, width: 1000, height: 700 }, true],
  ['across both', { x: 1500, y: 30, width: 1000, height: 700 }, false],
  ['below the work area', { x: 0, y: 500, width: 900, height: 600 }, false],
  ['with its title bar above the work area', { x: 0, y: bar ? 0 : -20, width: 900, height: 600 }, false],
  ['without a position', { width: 900, height: 600 }, false],
])('a window left %s', (_, saved, accepted) => {
  const fallback = inTheMiddle({ width: 1280, height: 800 })
  expect(getInitialWindowBounds({ ...saved, isMaximized: true })).toEqual(accepted ? saved : fallback)
})

test.each([
  [1366, 768],
  [1366, 728],
  [1024, 768],
])('on %i × %i all of a new window is in reach, and it hides none that is there', (width, height) => {
  displays.splice(0, 2, { id: 1, workArea: { x: 0, y: 30, width, height } })
  const corners = new Set<string>()
  for (let steps = 0; steps < 5; steps++) {
    const place = inTheMiddle({ width: 1280, height: 800 }, steps)
    expect(place.y - bar).toBeGreaterThanOrEqual(30)
    expect(place.y + place.height + edge).toBeLessThanOrEqual(30 + height)
    expect(place.x - edge).toBeGreaterThanOrEqual(0)
    expect(place.x + place.width + edge).toBeLessThanOrEqual(width)
    corners.add(`${place.x} ${place.y}`)
  }
  expect(corners.size).toBe(5)
})
