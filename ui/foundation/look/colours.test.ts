import { expect, test } from 'vitest'
import { adjustColor, getContrastColor, lightenDarkenColor, rgb2hex } from '#ui/foundation/look/colours.ts'

test('a computed colour is read strictly', () => {
  expect(['rgba(0, 0, 0, 0)', 'rgb(1,171, 255)', '#AABBCC'].map(rgb2hex)).toEqual([
    '#000000',
    '#01abff',
    '#AABBCC',
  ])
  for (const text of ['rgb( 1, 2, 3)', 'red']) expect(() => rgb2hex(text)).toThrow('Invalid RGB format')
})

test.each([
  ['#2566c8', 0, [37, 102, 200]],
  ['#c82566', 0, [200, 37, 102]],
  ['#330000', 0.1, [77, 0, 0]],
  ['#380000', 0.1, [5, 0, 0]],
])('%s shaded by %d', (hex, amount, channels) => {
  expect(lightenDarkenColor(hex, amount).map((channel) => Math.round(channel + 1e-9))).toEqual(channels)
})

test('text is white up to a mid grey, and colours move towards white and black', () => {
  expect(['#808080', '#818181', ''].map(getContrastColor)).toEqual(['#FFFFFF', '#000000', '#FFFFFF'])
  expect([0, 100, -100, 50].map((by) => adjustColor('#AA0010', by))).toEqual([
    '#aa0010',
    '#ffffff',
    '#000000',
    '#d47f87',
  ])
})
