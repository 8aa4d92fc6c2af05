// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import '#ui/chat/engine/register.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { ChatAPI } from '#ui/chat/engine/chatApi.ts'
import { conversationEntries } from '#ui/chat/menus/conversationEntries.ts'
import { messageEntries } from '#ui/chat/menus/messageEntries.ts'
import type { ChatSessionRecord } from '#ui/chat/records/chatSession.ts'
import { Message, nowTimestamp, type MessageBody, type MessageRecord } from '#ui/chat/records/message.ts'
import { MessageDraft } from '#ui/chat/records/messageDraft.ts'
import { FileSharingModule } from '#ui/files/fileSharing.ts'
import { useConfirmDialog } from '#ui/kit/dialogs/useConfirmDialog.ts'
import { Conversation } from '#ui/state/conversations/conversation.ts'
import { Contact } from '#ui/state/directory/contact.ts'
import { commit, dispatch, store } from '#ui/state/store.ts'
import { DatabaseServiceFactory } from '#ui/storage/databaseServiceFactory.ts'
import { entryAt, textsOf } from '#ui/widgets/contextMenu/testing/menus.ts'

const remove = vi.fn()
vi.spyOn(DatabaseServiceFactory, 'get').mockReturnValue({ remove } as never)

const bus = { emit: vi.fn() }
const hold = (record: ChatSessionRecord = {}) =>
  commit('chat/UPDATE_SESSIONS', [{ id: 's', group: { active: true }, ...record }])
const held = () => store.state.chat.sessions[0]!
const messageOf = (body: Partial<MessageBody> = {}, record: Partial<MessageRecord> = {}) =>
  new Message({
    id: 'm',
    session_id: 's',
    type: 'text',
    timestamp: nowTimestamp(),
    body: { from: 'other', status: 'sent', content: 'Hello', ...body },
    ...record,
  })
const menuOf = (message: Message) => messageEntries({ message, bus })

beforeEach(() => {
  commit('SET_CURRENT_USER', new Contact({ user_id: 'me' }))
  hold()
})

test.each<[string, Message, ChatSessionRecord, string]>([
  [
    'in a group',
    messageOf(),
    {},
    'Reply, Create thread, Copy, Show as plain text, Forward, Pin, Info, Delete',
  ],
  [
    'in a thread',
    messageOf({}, { thread_id: 't' }),
    {},
    'Reply, Copy, Show as plain text, Forward, Info, Delete',
  ],
  ['that failed', messageOf({ from: 'me', status: 'failed' }), {}, 'Copy, Show as plain text, Edit, Delete'],
  [
    'with a file, between two',
    messageOf({ content: { name: 'a.pdf' } }, { type: 'file' }),
    { group: undefined },
    'Reply, Copy, Forward, Pin, Delete',
  ],
  [
    'in a group that was left',
    messageOf({ from: 'me' }),
    { group: { active: false } },
    'Copy, Show as plain text, Forward',
  ],
])('the menu of a message %s', (_, message, session, offered) => {
  hold(session)
  expect(textsOf(menuOf(message)).join(', ')).toBe(offered)
})

test('what is deleted while its menu is open can be chosen nothing for, and no entry moves', () => {
  const message = messageOf()
  const offered = textsOf(menuOf(message))
  message.markDeleted()
  expect(textsOf(menuOf(message))).toEqual(offered)
  expect(menuOf(message).some(({ choose }) => choose)).toBe(false)
})

test('a reply keeps what was typed, in the composer that the message belongs to', async () => {
  const opened = vi.spyOn(ChatAPI, 'openThreadForMessage').mockResolvedValue()
  await dispatch('threads/saveThreadDraft', { parentMessageId: 't', message: new MessageDraft('So far') })
  await entryAt(menuOf(messageOf({}, { thread_id: 't' })), 'Reply').choose?.()
  expect(opened).toHaveBeenCalledWith('t', 's')
  expect(store.getters['threads/getThreadDraft']('t')).toMatchObject({ content: 'So far', replyMsgId: 'm' })
  expect(held().draft_message.replyMsgId).toBeNull()
})

test('pinning asks only when it would replace another message', async () => {
  const pin = vi.spyOn(ChatAPI, 'messagePin').mockReturnValue()
  const dialog = useConfirmDialog()
  hold({ pinned_message: messageOf() })
  await entryAt(menuOf(messageOf()), 'Pin').choose?.()
  const pinning = entryAt(menuOf(messageOf({}, { id: 'next' })), 'Pin').choose?.()
  expect([dialog.isOpen.value, pin.mock.calls]).toEqual([true, []])
  dialog.handleConfirm(false)
  await pinning
  expect(pin.mock.calls).toEqual([['s', 'next']])
})

test('deleting a voice message that is still uploading stops the upload', async () => {
  const cancel = vi.spyOn(FileSharingModule, 'cancel')
  const content = { name: 'voice.mp3', content: new Blob() }
  await entryAt(
    menuOf(messageOf({ from: 'me', status: '', content }, { type: 'voice' })),
    'Delete',
  ).choose?.()
  expect([cancel.mock.lastCall, remove.mock.lastCall]).toEqual([['m'], ['m']])
  expect(bus.emit.mock.lastCall).toEqual(['message-deleted-locally', { sessionId: 's', msgId: 'm' }])
})

test.each<[ChatSessionRecord, object, string]>([
  [{ message: messageOf(), unread: 2 }, {}, 'Pin chat, Mute chat, Close chat, Mark as read'],
  [
    { message: messageOf(), pinned_timestamp: 5n, group: undefined },
    {},
    'Unpin chat, Close chat, Mark as unread',
  ],
  [{ group: { active: false } }, { call_session: {} }, '(Close chat)'],
])('the menu of a conversation, case %#', (session, call, offered) => {
  hold(session)
  const conversation = Object.assign(new Conversation(held()), call)
  const entries = conversationEntries({ conversation, showClosed: false, eventBus: bus })
  expect(entries.map(({ text, choose }) => (choose ? text : `(${text})`)).join(', ')).toBe(offered)
})
