import { expect, test } from 'vitest'
import { placeMenu, type Anchor } from '#ui/widgets/contextMenu/placement.ts'

test.each<[string, Anchor, number, number, number]>([
  ['at the pointer', { x: 100, y: 100 }, 200, 100, 100],
  ['off the top left corner', { x: 0, y: 0 }, 200, 4, 4],
  ['to the left and above in the bottom right corner', { x: 790, y: 590 }, 200, 590, 390],
  ['upward where it is wished', { x: 100, y: 300, upward: true }, 200, 100, 100],
  ['downward where the wish has no room', { x: 100, y: 203, upward: true }, 200, 100, 203],
  ['at the top where it fits neither way and there is more room above', { x: 100, y: 301 }, 400, 100, 4],
  ['at the bottom where there is as much room below', { x: 100, y: 300, upward: true }, 400, 100, 196],
  ['under the middle of a picture', { x: 400, y: 100, centred: true }, 200, 300, 100],
])('a menu opens %s', (_, anchor, height, left, top) => {
  expect(placeMenu(anchor, { width: 200, height }, { width: 800, height: 600 })).toEqual({ left, top })
})
