import { expect, test, vi } from 'vitest'
import { getInitialWindowBounds } from '#host/main/windows/windowBounds.ts'

vi.mock('electron', () => ({
  screen: {
    getAllDisplays: () => [
      { workArea: { x: 0, y: 0, width: 1920, height: 1040 } },
      { workArea: { x: 1920, y: 0, width: 1280, height: 1024 } },
    ],
  },
}))

const fallback = { width: 1280, height: 800 }

test.each([
  ['at the edge of the first display', { x: 0, y: 0, width: 900, height: 600 }, true],
  ['on the second display', { x: 2000, y: 10, width: 1000, height: 700 }, true],
  ['across both', { x: 1500, y: 10, width: 1000, height: 700 }, false],
  ['below the work area', { x: 0, y: 500, width: 900, height: 600 }, false],
  ['without a position', { width: 900, height: 600 }, false],
])('a window left %s', (_, saved, accepted) => {
  expect(getInitialWindowBounds({ ...saved, isMaximized: true })).toEqual(accepted ? saved : fallback)
})
