// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import { afterEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import { useSidebarColumn } from '#ui/chat/conversations/useSidebarColumn.ts'
import { dispatch } from '#ui/state/store.ts'
import { NavigationTab } from '#ui/state/values.ts'

afterEach(() => vi.useRealTimers())

function resize(innerWidth: number): void {
  Object.assign(window, { innerWidth }).dispatchEvent(new Event('resize'))
  vi.advanceTimersByTime(200)
}

test('a narrow window collapses the column on the chat tab only, and leaves the choice of the user alone', async () => {
  vi.useFakeTimers()
  await dispatch('setActiveNavigationTab', NavigationTab.CHAT)
  resize(1251)
  const scope = effectScope()
  const { collapsed, userExpand, userCollapse } = scope.run(useSidebarColumn)!
  const states: boolean[] = []
  for (const step of [
    () => resize(1250),
    () => void dispatch('setActiveNavigationTab', NavigationTab.SMS),
    () => void dispatch('setActiveNavigationTab', NavigationTab.CHAT),
    () => resize(1251),
    userCollapse,
    () => resize(1000),
    userExpand,
    () => resize(1400),
  ]) {
    step()
    await nextTick()
    states.push(collapsed.value)
  }
  scope.stop()
  expect(states).toEqual([true, false, true, false, true, true, false, true])
})
