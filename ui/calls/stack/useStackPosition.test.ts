// @vitest-environment happy-dom
import '#ui/testing/desktopPage.ts'
import '#ui/testing/store.ts'
import { expect, onTestFinished, test } from 'vitest'
import { effectScope } from 'vue'
import { useStackPosition } from '#ui/calls/stack/useStackPosition.ts'
import { usePanelPlace } from '#ui/meetings/pictureInPicture/usePanelPlace.ts'
import { bindRouter } from '#ui/state/routes/navigation.ts'
import { RouteNames } from '#ui/state/routes/routeNames.ts'
import { rightSidebarWidth } from '#ui/widgets/layout/rightSidebarWidth.ts'

const CARD_HEIGHT = 84

test.each([
  [RouteNames.HOME_VOICE, 1280, 800, 1],
  [RouteNames.HOME_VOICE, 854, 550, 2],
  [RouteNames.HOME_VOICE, 854, 550, 3],
  [RouteNames.GROUP_CHAT_DETAIL, 1280, 550, 1],
  [RouteNames.GROUP_CHAT_DETAIL, 854, 550, 2],
  [RouteNames.GROUP_CHAT_DETAIL, 854, 550, 5],
])(
  "on %s, %d x %d, %d calls cover no control of a meeting's small panel",
  (name, innerWidth, innerHeight, cards) => {
    bindRouter({ currentRoute: { value: { name } } } as never)
    Object.assign(window, { innerWidth, innerHeight })
    const scope = effectScope()
    onTestFinished(() => scope.stop())
    scope.run(() => {
      const { stackStyle } = useStackPosition(() => cards)
      const panel = usePanelPlace().style.value
      const stack = stackStyle.value
      const [left, top, width] = [stack.left, stack.top, stack.width].map(parseFloat) as [
        number,
        number,
        number,
      ]
      const isBeside = left + width < parseFloat(panel.left)
      const isAbove = top + 30 + cards * CARD_HEIGHT < parseFloat(panel.top)
      const isBelow = top > parseFloat(panel.top) + parseFloat(panel.height)
      expect(isBeside || isAbove || isBelow).toBe(true)
      expect(parseFloat(stack.maxHeight)).toBeGreaterThan(30 + CARD_HEIGHT)
    })
  },
)

test('in a conversation the cards cover neither its newest messages nor what tells of the other side', () => {
  bindRouter({ currentRoute: { value: { name: RouteNames.HOME_MESSAGING } } } as never)
  Object.assign(window, { innerWidth: 1280, innerHeight: 800 })
  rightSidebarWidth.value = 300
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const { left, top, width } = scope.run(() => useStackPosition(() => 2).stackStyle.value)!
  expect(parseFloat(left) + parseFloat(width)).toBeLessThan(980)
  expect(parseFloat(top) + 30 + 2 * CARD_HEIGHT).toBeLessThan(600)
})

test("beside a meeting's chat the cards stand above the field in which the user writes", () => {
  bindRouter({ currentRoute: { value: { name: RouteNames.MEETING_LIVE } } } as never)
  Object.assign(window, { innerWidth: 1280, innerHeight: 800 })
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const bottom = scope.run(
    () => parseFloat(useStackPosition(() => 1).stackStyle.value.top) + 30 + CARD_HEIGHT,
  )
  expect(bottom).toBeLessThan(666)
})
