import { expect, test } from 'vitest'
import { gridPage, gridShape } from '#ui/meetings/engine/gridShape.ts'

const people = (count: number) => Array.from({ length: count }, (_, index) => index + 1)

test('the last page is full, and nobody is on none', () => {
  expect(gridPage(people(11), 0)).toMatchObject({ page: 0, last: 0 })
  expect(gridPage(people(12), 0)).toMatchObject({ last: 1, people: people(11) })
  expect(gridPage(people(12), 1).people).toEqual(people(12).slice(1))
  // 22 others fill two pages.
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
