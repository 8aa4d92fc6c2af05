import '#ui/testing/store.ts'
import '#ui/chat/engine/register.ts'
import { expect, test, vi } from 'vitest'
import { computed } from 'vue'
import { compareConversations, pinTimeAfterMove } from '#ui/chat/conversations/entries.ts'
import { useChatList } from '#ui/chat/conversations/useChatList.ts'
import { readGroupIcon } from '#ui/chat/groups/groupIcon.ts'
import { ChatSession } from '#ui/chat/records/chatSession.ts'
import { Conversation } from '#ui/state/conversations/conversation.ts'
import { commit, dispatch, store } from '#ui/state/store.ts'
import { excerpt } from '#ui/widgets/conversation/excerpt.ts'

/** A time in nanoseconds, which is too large for a number to tell it from its neighbours. */
const NOON = 1_800_000_000_000_000_000n

function chat(id: string, time: bigint | number): Conversation {
  const message =
    typeof time === 'bigint'
      ? { id, session_id: id, type: 'text', timestamp: time, body: { status: 'seen' } }
      : null
  const session = new ChatSession({ id, message })
  if (typeof time === 'number') session.timestamp = time
  return new Conversation(session)
}

test('calls come first, then chats by the nanosecond, and an empty one by when it was opened', () => {
  const entries = [
    chat('old', NOON),
    chat('empty', 1_800_000_000_001),
    new Conversation(),
    chat('new', NOON + 1n),
    chat('newest', NOON + 2_000_000n),
  ]
  expect(entries.sort(compareConversations).map(({ id }) => id)).toEqual([
    null,
    'newest',
    'empty',
    'new',
    'old',
  ])
})

test('the list follows messages and pins, and leaves out closed and empty chats', async () => {
  const sessions = [chat('a', NOON), chat('b', NOON + 1n), chat('closed', NOON), chat('empty', 1)]
  commit(
    'chat/UPDATE_SESSIONS',
    sessions.map(({ chat_session }) => chat_session!),
  )
  commit('conversationsPushChatSessions', store.state.chat.sessions)
  store.state.chat.features.pinSessionEnabled = true
  const { entries } = useChatList()
  await dispatch('setClosedChats', ['closed'])
  const listed = computed(() => entries.value.map(({ id }) => id))
  const say = (session_id: string, timestamp: bigint) =>
    commit('chat/UPDATE_SESSION_LAST_MESSAGE', {
      id: 'm',
      session_id,
      type: 'text',
      timestamp,
      body: { status: 'sent' },
    })

  expect(listed.value).toEqual(['b', 'a'])
  const sort = vi.spyOn(Array.prototype, 'sort')
  say('a', NOON + 2n)
  const [moved, sorts] = [listed.value, sort.mock.calls.length]
  sort.mockRestore()
  expect([moved, sorts]).toEqual([['a', 'b'], 0])
  say('empty', NOON + 3n)
  expect(listed.value).toEqual(['empty', 'a', 'b'])
  commit('chat/SET_SESSION_PINNED', { session_id: 'a', timestamp: NOON })
  expect(listed.value).toEqual(['a', 'empty', 'b'])
})

test.for([
  [0, 2, 8n],
  [0, 3, 6n],
  [3, 1, 10n],
  [1, 0, 11n],
  [1, 1, undefined],
  [0, -1, undefined],
  [3, 4, undefined],
] as const)('a pinned chat moved from %i to %i asks for %s', ([from, to, time]) => {
  expect(pinTimeAfterMove([10n, 9n, 8n, 7n], from, to)).toBe(time)
})

test.for(['', '{', 'null', '[]', '{"name":7,"thumbnail":{}}'])(
  'a group whose icon reads %j has none',
  (icon) => {
    expect(readGroupIcon(new ChatSession({ group: { icon } }))).toBeNull()
  },
)

test('a hit begins shortly before the word that was found', () => {
  expect(excerpt('Could you check the certificate of the sensor?', /(sensor)/gi)).toBe('…of the sensor?')
  expect(excerpt('The sensor is back', /(sensor)/gi)).toBe('The sensor is back')
})
