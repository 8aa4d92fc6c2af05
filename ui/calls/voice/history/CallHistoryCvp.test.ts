// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import '#ui/calls/engine/register.ts'
import { expect, test, vi } from 'vitest'
import { CallHistoryModule } from '#ui/calls/engine/history/callHistoryModule.ts'
import { CallHistorySQLiteService } from '#ui/calls/engine/history/callHistorySQLiteService.ts'
import CallHistoryCvp from '#ui/calls/voice/history/CallHistoryCvp.vue'
import { CallHistoryTab } from '#ui/calls/voice/history/filters.ts'
import { session } from '#ui/state/session/session.ts'
import { commit, dispatch, store } from '#ui/state/store.ts'
import { mount } from '#ui/testing/mount.ts'

test('whoever comes back to the list gets it anew, and it stays in view meanwhile', async () => {
  const storage = new CallHistorySQLiteService()
  vi.spyOn(storage, 'getTimestamp').mockResolvedValue(500)
  const send = vi.fn()
  session.callHistory = new CallHistoryModule({ send }, storage)
  commit('SET_FIELDS', { tabFocused: false })
  await dispatch('callhistory/setSyncingState', false)
  mount(CallHistoryCvp, { activeTab: CallHistoryTab.ALL })
  expect(send).not.toHaveBeenCalled()
  commit('SET_FIELDS', { tabFocused: true })
  await expect
    .poll(() => send.mock.calls)
    .toEqual([[{ action: 'cmd_get_call_history', last_fetch: 500, limit: 200 }]])
  expect(store.state.callhistory.syncing).toBe(false)
})
