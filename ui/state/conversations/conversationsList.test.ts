// How calls and chats of one party find together and part again, and the order in which they are listed.
import '#ui/testing/store.ts'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { heldCall, sipOf } from '#ui/calls/engine/testing/heldCall.ts'
import { ChatSession } from '#ui/chat/records/chatSession.ts'
import type { Conversation } from '#ui/state/conversations/conversation.ts'
import { Contact } from '#ui/state/directory/contact.ts'
import { bindRouter } from '#ui/state/routes/navigation.ts'
import { RouteNames } from '#ui/state/routes/routeNames.ts'
import { addModule, commit, dispatch, store } from '#ui/state/store.ts'
import { chat as chatModule } from '#ui/chat/engine/store/chat.store.ts'
import { sms } from '#ui/sms/engine/sms.store.ts'

addModule('chat', chatModule)
addModule('sms', sms)

const MINUTE = 60_000

/** A chat whose last message is that many minutes old; without a number it has none. */
function chat(
  id: string,
  remote: string,
  age?: number,
  more: { pin?: bigint; group?: object } = {},
): ChatSession {
  const { pin = 0n, group } = more
  const timestamp = age === undefined ? undefined : BigInt(Date.now() - age * MINUTE) * 1_000_000n
  return new ChatSession({
    id,
    remote,
    pinned_timestamp: pin,
    ...(group && { group }),
    ...(timestamp !== undefined && {
      message: { id: `${id}-last`, session_id: id, type: 'text', timestamp, body: { status: 'seen' } },
    }),
  })
}

const call = (uid: string, connectedNum: string) => heldCall(uid, { connectedNum })

const list = () => store.state.conversationsList
const entries = () =>
  list().conversations.map(({ chat_session, call_session }) => [chat_session?.id, call_session?.call.uid])
const idsOf = (conversations: Conversation[]) => conversations.map(({ id }) => id)

beforeEach(() => {
  localStorage.clear()
  commit('CLEAR_STATE')
  commit('SET_CONTACTS', [
    new Contact({ user_id: 'tomas', extension: '102', name: 'Tomas' }),
    new Contact({ user_id: 'ada', extension: '103', name: 'Ada' }),
  ])
})

test('two calls with one colleague share the chat, which stays when both have ended', () => {
  commit('conversationsPushChatSession', chat('chat-tomas', 'tomas', 1))
  commit('conversationsPushCallSession', call('a', '102'))
  commit('conversationsPushCallSession', call('b', '102'))
  expect(entries()).toEqual([
    ['chat-tomas', 'a'],
    ['chat-tomas', 'b'],
  ])
  commit('conversationsDeleteCallSession', { uid: 'a', connectedNum: '102' })
  commit('conversationsDeleteCallSessionSip', sipOf('b'))
  expect(entries()).toEqual([['chat-tomas', undefined]])
})

test('a contact who is shown with a call is shown without it once it has ended', async () => {
  for (const uid of ['a', 'b']) commit('conversationsPushCallSession', call(uid, '102'))
  await dispatch('selectExtension', { extension: '102' })
  const shown = () => store.state.selectedExtension && store.state.selectedExtension.callSession?.call.uid
  commit('conversationsDeleteCallSession', { uid: 'b', connectedNum: '102' })
  expect(shown()).toBe('a')
  commit('conversationsDeleteCallSessionSip', sipOf('a'))
  expect(store.state.selectedExtension).toEqual({ extension: '102', callSession: null })
})

test('what becomes of a chat during two calls holds for both entries', () => {
  commit('conversationsPushChatSession', chat('chat-tomas', 'tomas', 1))
  for (const uid of ['a', 'b']) commit('conversationsPushCallSession', call(uid, '102'))
  const withNewMessage = chat('chat-tomas', 'tomas', 0)
  commit('conversationsUpdateChatSession', withNewMessage)
  expect(list().conversations.map(({ chat_session }) => chat_session)).toEqual([
    withNewMessage,
    withNewMessage,
  ])
  commit('conversationsDeleteChatSessions', ['chat-tomas'])
  for (const uid of ['a', 'b']) commit('conversationsDeleteCallSession', { uid, connectedNum: '102' })
  expect(entries()).toEqual([])
})

test('a call from outside has an entry of its own for as long as it lasts', () => {
  commit('conversationsPushCallSession', call('a', '+41445550100'))
  commit('conversationsPushChatSession', chat('chat-ada', 'ada', 1))
  expect(entries()).toEqual([
    [undefined, 'a'],
    ['chat-ada', undefined],
  ])
  commit('conversationsMoveCallSession', { oldIndex: 0, newIndex: 1 })
  expect(entries()).toEqual([['chat-ada', 'a']])
  commit('conversationsDeleteChatSessions', ['chat-ada', 'unknown'])
  expect(entries()).toEqual([[undefined, 'a']])
  commit('conversationsDeleteCallSession', { uid: 'a', connectedNum: '+41445550100' })
  expect(entries()).toEqual([])
})

test('calls come first, then pinned chats, then the newest; an empty chat counts from when it was made', () => {
  const made = chat('just made', 'ada')
  const older = chat('made before', 'ada')
  older.timestamp -= 3 * MINUTE
  const sessions = [
    chat('old', 'ada', 5),
    older,
    chat('pinned first', 'ada', 9, { pin: 1n }),
    made,
    chat('new', 'ada', 1),
    chat('pinned last', 'ada', 9, { pin: 2n }),
  ]
  for (const session of sessions) commit('conversationsPushChatSession', session)
  commit('conversationsPushCallSession', heldCall('a', { connectedNum: '0044', sip_call_id: 'call' }))
  const wanted = ['call', 'pinned last', 'pinned first', 'just made', 'new', 'made before', 'old']
  expect(idsOf(list().sortConversations([...list().conversations]))).toEqual(wanted)
  expect(idsOf(list().sortConversations(list().conversations.toReversed()))).toEqual(wanted)
})

test('the next chat to open is the newest that is neither deleted, empty nor closed', () => {
  commit('conversationsPushChatSession', chat('empty', 'ada'))
  commit('conversationsPushChatSession', chat('old', 'ada', 5))
  expect(list().findFirstChatSession('old')).toBeNull()
  commit('conversationsPushChatSession', chat('new', 'ada', 1))
  expect(list().findFirstChatSession('new')?.id).toBe('old')
  localStorage.setItem('closed-conversations-', '["new"]')
  expect(list().findFirstActiveChatSession()?.id).toBe('old')
})

test('the page of a number stays until its last call has ended, and a step back leads past it', async () => {
  const routes = [
    { name: RouteNames.HOME_CONTACTS, path: '/contacts', component: {} },
    { name: RouteNames.CONTACT_DETAIL, path: '/contact/:extension', component: {} },
    { name: RouteNames.VOICE_CALL_HISTORY_ALL, path: '/calls', component: {} },
  ]
  const router = createRouter({ history: createMemoryHistory(), routes })
  bindRouter(router)
  onTestFinished(() => bindRouter(undefined))
  const leadsTo = (path: string) => vi.waitFor(() => expect(router.currentRoute.value.path).toBe(path))
  await router.push('/contacts')
  await router.push('/contact/555')
  for (const uid of ['a', 'b']) commit('conversationsPushCallSession', call(uid, '555'))
  const push = vi.spyOn(router, 'push')
  commit('conversationsDeleteCallSession', { uid: 'a', connectedNum: '555' })
  expect(push).not.toHaveBeenCalled()
  commit('conversationsDeleteCallSession', { uid: 'b', connectedNum: '555' })
  await leadsTo('/calls')
  router.back()
  await leadsTo('/contacts')
})
