// How a moved splitter, a double-click and a pane that comes or goes change the sizes of a stack.
import { expect, test } from 'vitest'
import { maximise, moveSplitter, rebalance, shareOut, type Pane } from '#ui/kit/panes/paneSizes.ts'

type Given = [size: number | null, min?: number, max?: number]

const stack = (...given: Given[]): Pane[] =>
  given.map(([size, min = 0, max = 100], index) => ({
    id: String(index),
    el: null,
    min,
    max,
    givenSize: size,
    size: size ?? 0,
    index,
  }))
const sizes = (panes: Pane[]) => panes.map(({ size }) => Math.round(size * 100) / 100)

const three: Given[] = [
  [30, 10],
  [30, 10],
  [40, 10],
]

test.each<[string, Given[], number, number[], number[]]>([
  ['moves between its neighbours', three, 0, [45], [45, 15, 40]],
  ['stops at the minimum of the first pane', three, 0, [5], [10, 50, 40]],
  ['pushes the pane above its neighbour', three, 1, [25], [15, 10, 75]],
  ['pushes the pane below its neighbour', three, 0, [70], [70, 10, 20]],
  ['leaves the last pane as it was when there is nothing to push', three, 1, [80, 97], [30, 50, 20]],
  ['stops where the pane below is at its maximum', [[50], [30, 0, 40], [20]], 0, [10], [40, 40, 20]],
  ['stops where the pane above is at its maximum', [[30, 0, 40], [50], [20]], 0, [75], [40, 40, 20]],
])('a splitter %s', (_what, given, splitter, positions, expected) => {
  const panes = stack(...given)
  for (const position of positions) moveSplitter(panes, splitter, position)
  expect(sizes(panes)).toEqual(expected)
})

test('a maximised pane takes what the others can spare', () => {
  const panes = stack(...three)
  maximise(panes, 1)
  expect(sizes(panes)).toEqual([10, 80, 10])
})

test('a pane that comes with a size keeps it, the others share the rest', () => {
  const panes = stack([50, 10], [50, 10], [20])
  rebalance(panes, panes[2])
  expect(sizes(panes)).toEqual([40, 40, 20])
  panes.pop()
  rebalance(panes)
  expect(sizes(panes)).toEqual([50, 50])
})

test('at the start panes without a size share what the others leave', () => {
  const panes = stack([40], [null], [null, 0, 30])
  shareOut(panes)
  expect(sizes(panes)).toEqual([40, 30, 30])
})
