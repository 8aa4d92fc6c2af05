import { expect, test } from 'vitest'
import { decideWheelAction, pickMostVisiblePage } from '#ui/widgets/files/preview/zoom.ts'

test("the rest of a zoom gesture doesn't scroll, and of two pages equally in view the earlier counts", () => {
  const wheel = (timeStamp: number) =>
    decideWheelAction({ ctrlKey: false, metaKey: false, timeStamp }, 1000).action
  expect([wheel(1150), wheel(1250)]).toEqual(['suppress', 'passthrough'])
  const pages = [
    { page: 6, top: 50, bottom: 200 },
    { page: 5, top: -90, bottom: 50 },
  ]
  expect(pickMostVisiblePage(pages, 0, 100, 1)).toBe(6)
})
