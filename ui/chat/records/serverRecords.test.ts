// Servers write the same record in several ways. Each is read as the one that the program knows, and a broken part takes
// nothing else with it.
import { expect, test } from 'vitest'
import {
  idsOf,
  isMessageRecord,
  isSessionRecord,
  isThreadRecord,
  recordsOf,
} from '#ui/chat/records/serverRecords.ts'

const time = '1700000000000000001'
const message = {
  id: 'm',
  session_id: 's',
  type: 'text',
  body: { from: 'nora', status: 'seen', content: 'Hi', deleted: false },
  timestamp: time,
}
const group = { name: 'Harbour', participant_count: 3, active: true, muted: false, icon: '{"name":"a"}' }
const session = { id: 's', type: 'group_chat', unread: 2, marked_unread: true, group, message }

test.each([
  [{ ...session, pinned_message: { message, user_id: 'nora', timestamp: time } }, {}],
  [
    {
      session_id: 's',
      type: 'group_chat',
      unread: '2',
      marked_unread: 1,
      group: { ...group, participant_count: '3', active: '1', muted: 0, icon: { name: 'a' } },
      message: {
        ...message,
        body: { ...message.body, deleted: 0 },
        reaction_info: [],
        edited_timestamp: null,
      },
      pinned_message: [],
    },
    { pinned_message: undefined },
  ],
  [
    { ...session, message: { id: 'broken' }, pinned_message: {} },
    { message: null, pinned_message: undefined },
  ],
  [{ ...session, group: [] }, { group: undefined }],
])('a session as %j', (sent, expected) => {
  const record = structuredClone(sent)
  expect(isSessionRecord(record)).toBe(true)
  expect(Object.assign({ group: undefined }, record)).toMatchObject({ ...session, ...expected })
})

test('a thread by its other names, and with its switch as a digit', () => {
  const record = { thread_id: 7, title: 'Cabling', session_id: 's', unread: '1', muted: '0' }
  expect(isThreadRecord(record)).toBe(true)
  expect(record).toMatchObject({ id: '7', name: 'Cabling', unread: 1, muted: false })
})

test.each([
  ['a list', [message]],
  ['its one record', message],
  ['a JSON text each, with all digits of the time', [JSON.stringify(message).replace(`"${time}"`, time)]],
  ['a list with a broken one', [message, { id: 'broken' }, 'x']],
])('messages as %s', (_, sent) => {
  expect(recordsOf(structuredClone(sent), isMessageRecord)).toEqual([message])
})

test('an event without a status has been sent', () => {
  const event = { ...message, type: 'event', body: { event: 'group_renamed' } }
  expect(recordsOf(event, isMessageRecord)[0]?.body.status).toBe('sent')
})

test.each([
  [
    ['a', 7],
    ['a', '7'],
  ],
  [
    [{ thread_id: 'a', session_id: 's' }, { id: 7 }],
    ['a', '7'],
  ],
  ['a', ['a']],
  [null, []],
  [undefined, []],
])('what was deleted as %j', (sent, ids) => expect(idsOf(sent)).toEqual(ids))
