// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import '#ui/chat/engine/register.ts'
import { afterEach, expect, test, vi } from 'vitest'
import { forwardMessage } from '#ui/chat/dialogs/forwarding.ts'
import { infoTabs } from '#ui/chat/dialogs/infoTabs.ts'
import { ChatAPI } from '#ui/chat/engine/chatApi.ts'
import { ChatSession } from '#ui/chat/records/chatSession.ts'
import { Message, MSG_TIMEOUT } from '#ui/chat/records/message.ts'
import { MessageInfo } from '#ui/chat/records/reactions.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { Contact } from '#ui/state/directory/contact.ts'
import { commit } from '#ui/state/store.ts'
import { DatabaseServiceFactory } from '#ui/storage/databaseServiceFactory.ts'

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const storeHolds = (getById: (id: string) => Message | null) =>
  vi
    .spyOn(DatabaseServiceFactory, 'get')
    .mockReturnValue({ getById: (id: string) => Promise.resolve(getById(id)) } as never)

test('a forward waits for the chat of its own colleague, turns mentions into text, and gives up in time', async () => {
  vi.useFakeTimers()
  storeHolds(() => null)
  const gone = '11111111-1111-1111-1111-111111111111'
  commit('SET_ARCHIVED', [{ user_id: gone, name: 'Ada', avatar: '' }])
  vi.spyOn(ChatAPI, 'sessionCreate').mockReturnValue()
  const send = vi.spyOn(ChatAPI, 'messageSend').mockResolvedValue()
  const error = vi.spyOn(toast, 'error').mockReturnValue('')
  const create = (remote: string) =>
    ChatAPI.emitter.emit('chat_session_created', new ChatSession({ id: `with-${remote}`, remote }))
  const body = { status: 'seen', content: `Ask [${gone}:Ada]` }
  const message = new Message({ id: 'm', session_id: 's', type: 'mention', timestamp: 1n, body })

  const done = forwardMessage(
    message,
    ['quick', 'slow'].map((name) => new Contact({ user_id: name, name })),
  )
  for (const remote of ['stranger', 'quick', 'quick']) create(remote)
  await vi.advanceTimersByTimeAsync(MSG_TIMEOUT)
  await done
  create('slow')
  await vi.advanceTimersByTimeAsync(0)

  expect(send.mock.calls.map(([copy]) => [copy.session_id, copy.type, copy.text])).toEqual([
    ['with-quick', 'text', expect.stringMatching(/^Ask @Ada/)],
  ])
  expect(error.mock.calls).toEqual([['The message could not be forwarded to slow.']])
})

test('what was edited behind the open dialog is forwarded as it is now, and what was deleted not at all', async () => {
  const session = new ChatSession({ id: 'with-bo', remote: 'bo' })
  commit('chat/UPDATE_SESSIONS', [session])
  const send = vi.spyOn(ChatAPI, 'messageSend').mockResolvedValue()
  const error = vi.spyOn(toast, 'error').mockReturnValue('')
  const message = (id: string, content: string, deleted = false) =>
    new Message({
      id,
      session_id: 's',
      type: 'text',
      timestamp: 1n,
      body: { status: 'seen', content, deleted },
    })
  storeHolds((id) => (id === 'edited' ? message(id, 'At nine') : message(id, '', true)))
  for (const id of ['edited', 'deleted']) await forwardMessage(message(id, 'At ten'), [session])
  expect(send.mock.calls.map(([copy]) => copy.text)).toEqual(['At nine'])
  expect(error).toHaveBeenCalledOnce()
})

test('the info lists the newest reader first with his reaction, and the commonest reaction first', () => {
  const [ada, bo] = [
    { user_id: 'ada', timestamp: 1n },
    { user_id: 'bo', timestamp: 2n },
  ]
  const info = new MessageInfo({
    seen: [ada, bo],
    reacted: [
      { reaction_type: 1, users: [ada] },
      { reaction_type: 2, users: [bo, { ...bo, user_id: 'cy' }] },
    ],
  })
  const shown = (hasReactions: boolean) =>
    infoTabs(info, hasReactions).map(
      ({ title, reaction = '', users }) =>
        `${reaction}/${title}: ${users.map((user) => `${user.user_id}${user.reaction}`).join()}`,
    )
  expect(shown(true)).toEqual(['/Seen (2): bo2,ada1', '/Delivered (0): ', '2/2: bo2,cy2', '1/1: ada1'])
  expect(shown(false)).toEqual(['/Seen (2): bo0,ada0', '/Delivered (0): '])
})
