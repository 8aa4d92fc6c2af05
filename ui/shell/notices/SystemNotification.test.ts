// @vitest-environment happy-dom
// What the buttons of a notice do to the list of notices.
import '#ui/testing/store.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { commit, store } from '#ui/state/store.ts'
import { registerEngine } from '#ui/state/engines/engines.ts'
import type { Engines } from '#ui/state/engines/ports.ts'
import SystemNotification from '#ui/shell/notices/SystemNotification.vue'
import { mount } from '#ui/testing/mount.ts'

const failed = (sessionId: string) => ({
  display_message_code: 'SMS' as const,
  display_message_text: 'Not reachable',
  data: { sessionId },
})
const left = () => store.state.notifications.map(({ data }) => data?.sessionId)

beforeEach(() => commit('SET_FIELDS', { notifications: [failed('1'), failed('2'), failed('3')] }))

function buttonsOf(sessionId: string) {
  const { root } = mount(SystemNotification, { notice: failed(sessionId) })
  return [...root.querySelectorAll('button')]
}

test('of several messages that failed, only the dismissed one goes', () => {
  buttonsOf('2')[0]!.click()
  expect(left()).toEqual(['1', '3'])
})

test('going to the message opens its conversation and dismisses the notice', () => {
  const selectConversation = vi.fn()
  registerEngine('sms', { selectConversation } as unknown as Engines['sms'])
  buttonsOf('3')[1]!.click()
  expect(selectConversation).toHaveBeenCalledWith('3')
  expect(left()).toEqual(['1', '2'])
})
