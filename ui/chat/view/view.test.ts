import '#ui/testing/store.ts'
import { expect, test } from 'vitest'
import { ChatSession } from '#ui/chat/records/chatSession.ts'
import { Message } from '#ui/chat/records/message.ts'
import { messageToAcknowledge } from '#ui/chat/view/acknowledgement.ts'
import { pinDate } from '#ui/chat/view/pinDate.ts'

/** A message whose kind follows from its id. */
const message = (id: string) =>
  new Message({
    id,
    session_id: 's',
    type: id === 'event' ? 'event' : 'text',
    timestamp: 1n,
    thread_id: id === 'preview' ? 'root' : '',
    body: {
      from: id === 'own' ? 'me' : 'other',
      status: id === 'seen' ? 'seen' : 'delivered',
      deleted: id === 'deleted',
    },
  })

test.for([
  [{ unread: 1 }, 'own incoming', 'incoming'],
  [{ unread: 1 }, 'incoming event', 'incoming'],
  [{ unread: 1 }, 'own event', 'event'],
  [{ unread: 1, group: {} }, 'incoming event', 'event'],
  [{ unread: 1 }, 'incoming deleted own preview', 'incoming'],
  [{ unread: 1 }, 'seen own', 'seen'],
  [{ unread: 1, group: {} }, 'event seen event own own', 'event'],
  [{ marked_unread: true, message: message('own') }, 'incoming', 'own'],
  [{ message: message('incoming') }, 'incoming', undefined],
] as const)('case %#: what acknowledges a chat', ([record, shown, wanted]) => {
  expect(messageToAcknowledge(new ChatSession(record), shown.split(' ').map(message), 'me')?.id).toBe(wanted)
})

test.for([
  ['2026-03-10T23:59', '2026-03-11T00:01', /^yesterday at/],
  ['2026-03-05T08:00', '2026-03-11T12:00', /^on Thu at/],
  ['2026-03-04T23:00', '2026-03-11T12:00', /^on Mar 4$/],
  ['2025-12-31T23:00', '2026-01-01T01:00', /2025/],
] as const)('a pin of %s, seen at %s', ([when, now, words]) => {
  expect(pinDate(new Date(when), new Date(now))).toMatch(words)
})
