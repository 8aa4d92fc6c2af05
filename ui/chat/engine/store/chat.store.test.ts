// @vitest-environment happy-dom
// What of the `chat` module no journey between devices shows: its caches, and what it leaves to the next user.
import '#ui/testing/store.ts'
import '#ui/chat/engine/register.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { commit, dispatch, store } from '#ui/state/store.ts'
import { message } from '#ui/storage/testing/records.ts'

beforeEach(() => commit('CLEAR_STATE'))

test('the cache of quoted messages drops the earliest, and only for a new one', async () => {
  await dispatch('chat/cacheUnavailableRepliedMessage', 'm0')
  await dispatch(
    'chat/cacheRepliedMessages',
    Array.from({ length: 200 }, (_, at) => message(`m${199 - at}`)),
  )
  expect(store.getters['chat/getRepliedMessageById']('m0')?.text).toBe('text of m0')
  await dispatch('chat/cacheRepliedMessage', message('one more'))
  expect(['m0', 'm199'].map(store.getters['chat/isRepliedMessageCached'])).toEqual([false, true])
})

test('the address of a voice message is released when it leaves the cache, and at the session’s end', async () => {
  const revoke = vi.spyOn(URL, 'revokeObjectURL').mockReturnValue()
  for (let at = 0; at <= 20; at++)
    await dispatch('chat/cacheVoiceMessage', { id: `m${at}`, url: `blob:${at}` })
  expect(revoke.mock.calls).toEqual([['blob:0']])
  await dispatch('threads/incrementTotalThreadUnreadCount', 2)
  commit('CLEAR_STATE')
  expect([revoke.mock.calls.length, store.state.threads.totalUnreadCount]).toEqual([21, null])
})

test('a muted group counts as any other while the server allows no muting', async () => {
  await dispatch('chat/updateSessions', [
    { id: 'g', unread: 1, group: { name: 'Old' } },
    { id: 'g', unread: 3, group: { name: 'Lunch', muted: true } },
  ])
  expect(store.getters['chat/numOfUnreadMessagesNonMuted']).toBe(0)
  await dispatch('chat/setFeatureFlag', { id: 10, enabled: false })
  expect(store.getters['chat/formattedUnreadSessions']).toEqual([
    { type: 'group_chat', session_id: 'g', name: 'Lunch', unread: 3, muted: false },
  ])
})
