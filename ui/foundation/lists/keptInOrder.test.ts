import { expect, test, vi } from 'vitest'
import { reactive, shallowRef } from 'vue'
import { keptInOrder } from '#ui/foundation/lists/keptInOrder.ts'

test('members move to their places, alone or several at once, and a new list is sorted anew', () => {
  const all = Array.from({ length: 100 }, (_, at) => reactive({ rank: (at * 37) % 100 }))
  const members = shallowRef(all)
  const compare = vi.fn((a: number, b: number) => a - b)
  const ordered = keptInOrder(
    () => members.value,
    ({ rank }) => rank,
    compare,
  )
  const expectOrder = () => expect(ordered.value).toEqual(members.value.toSorted((a, b) => a.rank - b.rank))
  expectOrder()

  compare.mockClear()
  all[40]!.rank = -1
  expectOrder()
  expect(compare).toHaveBeenCalledOnce()

  for (const [at, rank] of [
    [1, 500],
    [2, 50.5],
    [3, -2],
    [40, 50.25],
  ] as const)
    all[at]!.rank = rank
  expectOrder()
  members.value = all.slice(2)
  expectOrder()
})
