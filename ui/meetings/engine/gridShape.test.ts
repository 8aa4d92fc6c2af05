import { expect, test } from 'vitest'
import { fitGrid, gridPage, gridShape } from '#ui/meetings/engine/gridShape.ts'

const people = (count: number) => Array.from({ length: count }, (_, index) => index + 1)

test('the last page is full, and nobody is on none', () => {
  expect(gridPage(people(11), 0)).toMatchObject({ page: 0, last: 0 })
  expect(gridPage(people(12), 0)).toMatchObject({ last: 1, people: people(11) })
  expect(gridPage(people(12), 1).people).toEqual(people(12).slice(1))
  // 22 others fill two pages of eleven.
  expect(gridPage(people(22), 1)).toMatchObject({ last: 1, people: people(22).slice(11) })
})

test('after many have left, the page is the last one that there is', () => {
  expect(gridPage(people(12), 3)).toMatchObject({ page: 1, last: 1 })
  expect(gridPage(people(5), 3)).toMatchObject({ page: 0, people: people(5) })
})

test('the grid has a place for everybody on a page', () => {
  const places = people(12).map((tiles) => {
    const { rows, columns } = gridShape(tiles)
    return `${rows} × ${columns}`
  })
  expect(places).toEqual([
    ...['1 × 1', '1 × 2', '2 × 2', '2 × 2', '2 × 3', '2 × 3'],
    ...['3 × 3', '3 × 3', '3 × 3', '3 × 4', '3 × 4', '3 × 4'],
  ])
})

test.each([
  ['a whole window', 12, 1180, 591, '3 × 4', 280, false],
  ['a window with a panel', 12, 783, 591, '4 × 3', 240, false],
  ['a small window with a panel', 12, 303, 391, '4 × 3', 90, true],
  ['a small window with a panel', 7, 303, 391, '4 × 2', 140, false],
  ['a small window with a panel', 2, 303, 391, '2 × 1', 300, false],
])('in %s %i people are as large as they can be', (_, tiles, width, height, shape, least, hasNamesBelow) => {
  const grid = fitGrid(tiles, { width, height })
  expect([`${grid.rows} × ${grid.columns}`, grid.nameHeight > 0]).toEqual([shape, hasNamesBelow])
  expect(grid.tileWidth).toBeGreaterThan(least)
  const { rows, tileWidth, nameHeight } = grid
  expect(rows * ((tileWidth * 9) / 16 + nameHeight)).toBeLessThanOrEqual(height)
})
