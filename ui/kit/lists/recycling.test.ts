import { expect, test } from 'vitest'
import { recycler } from '#ui/kit/lists/recycling.ts'

test('a row that stays keeps its element, and a new one takes a free element that has not the focus', () => {
  const recycle = recycler()
  const elementsOf = (rows: string, focused?: string) => [...recycle(rows.split(''), focused).values()]
  expect(elementsOf('abc')).toEqual([0, 1, 2])
  expect(elementsOf('cbd')).toEqual([2, 1, 0])
  expect(elementsOf('wxyb')).toEqual([2, 0, 3, 1])
  expect(elementsOf('xybz', 'w')).toEqual([0, 3, 1, 4])
})
