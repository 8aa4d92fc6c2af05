// What both backends of the message store must do. Each case gets a new, empty store; what it gives is compared with
// what stands beside it, so that the same table can be run inside a browser.
import { CallHistoryItem } from '#ui/calls/records/callHistoryItem.ts'
import type { Message } from '#ui/chat/records/message.ts'
import type { IDatabaseService } from '#ui/storage/databaseService.ts'
import { at, file, message, session, thread } from '#ui/storage/testing/records.ts'

interface Case {
  run: (db: IDatabaseService) => Promise<unknown>
  gives: unknown
}

const ids = async (messages: Promise<Message[]>): Promise<string[]> => (await messages).map(({ id }) => id)
const sorted = async (messages: Promise<Message[]>): Promise<string[]> => (await ids(messages)).sort()

/** Six messages a second apart, the last two of the same time, beside a reply and a message of another session. */
const conversation = [
  ...[1, 2, 3, 4, 5, 5.5].map((second) => message(`m${second}`, { timestamp: at(Math.floor(second)) })),
  message('reply', { thread_id: 'm1', timestamp: at(9) }),
  message('elsewhere', { session_id: 'other', timestamp: at(3) }),
]

const text = (body: string, second = 0, id = body) => message(id, { body, timestamp: at(second) })
const search = (messages: Message[], ...patterns: string[]): Case['run'] => {
  return async (db) => {
    await db.addMultiple(messages)
    return ids(db.searchForMessage(patterns))
  }
}

export const contract: Record<string, Case> = {
  'a message comes back as it was stored, to the last digit': {
    run: async (db) => {
      const stored = message('m', {
        body: { content: '0 "quoted" 漢字', from: 'ben', status: 'delivered' },
        timestamp: 1_700_000_000_123_456_789n,
        edited_timestamp: 1_700_000_000_987_654_321n,
        reaction_info: { reaction_type: 2, my_reaction_type: 3, reaction_count: 4 },
        reply_msg_id: 'earlier',
        thread_root: true,
      })
      await db.add(stored)
      return db.getById('m')
    },
    gives: {
      id: 'm',
      session_id: 's',
      type: 'text',
      body: { content: '0 "quoted" 漢字', deleted: 0, from: 'ben', status: 'delivered' },
      timestamp: 1_700_000_000_123_456_789n,
      edited: true,
      edited_timestamp: 1_700_000_000_987_654_321n,
      reaction_info: { reaction_type: 2, my_reaction_type: 3, reaction_count: 4 },
      reply_msg_id: 'earlier',
      payload: [],
      thread_id: '',
      thread_root: true,
      cache_ignore: false,
    },
  },
  'an event keeps its whole body, a file its record': {
    run: async (db) => {
      const kicked = { event: 'participant_kicked', participant: 'ben', status: 'sent', when: 5n }
      await db.add(message('e', { type: 'event', body: kicked }))
      await db.add(file('f', 'plan.pdf'))
      return [(await db.getById('e'))?.body, (await db.getById('f'))?.body.content]
    },
    gives: [
      { event: 'participant_kicked', participant: 'ben', status: 'sent', when: '5', from: 'anna' },
      { id: 'f-f', name: 'plan.pdf', size: 5 },
    ],
  },
  'a message without a time is the oldest, and an event with a subtype stays an event': {
    run: async (db) => {
      const event = message('e', { type: 'event', body: { event: 'renamed' } })
      await db.addMultiple([
        Object.assign(message('timeless'), { timestamp: undefined }),
        Object.assign(event, { subtype: 'text' }),
      ])
      return (await db.get('s')).map(({ id, type, timestamp }) => [id, type, timestamp])
    },
    gives: [
      ['e', 'event', at(0)],
      ['timeless', 'text', 0n],
    ],
  },
  'pages go on where the last one ended, also between messages of the same time': {
    run: async (db) => {
      await db.addMultiple(conversation)
      return [
        await ids(db.get('s')),
        await ids(db.get('s', 1)),
        await ids(db.getBefore('s', 2, 'm5.5')),
        await ids(db.getBefore('s', 9, 'm2')),
        await sorted(db.getAfter('s', 2, 'm3')),
        await ids(db.getAfter('s', 2, 'm5.5')),
        await ids(db.getBefore('s', 2, 'unknown')),
        await ids(db.getFirst('s')),
      ]
    },
    gives: [
      ['m5.5', 'm5', 'm4', 'm3', 'm2', 'm1'],
      ['m5.5'],
      ['m5', 'm4'],
      ['m1'],
      ['m4', 'm5'],
      [],
      [],
      ['m1'],
    ],
  },
  'replies are read by thread': {
    run: async (db) => {
      const replies = [1, 2, 3].map((second) =>
        message(`r${second}`, { thread_id: 't', timestamp: at(second) }),
      )
      await db.addMultiple([...conversation, ...replies])
      return [
        await ids(db.getFromThread('t')),
        await ids(db.getFromThread('t', 2, '')),
        await ids(db.getFromThread('t', 5, 'r2')),
        await ids(db.getAfterFromThread('t', 5, 'r2')),
        await sorted(db.getLastThreadsMessages()),
        (await db.getThreadMessagesKeys('t')).sort(),
      ]
    },
    gives: [['r3', 'r2', 'r1'], ['r3', 'r2'], ['r1'], ['r3'], ['r3', 'reply'], ['r1', 'r2', 'r3']],
  },
  'a message that is stored again replaces the old one, and its old words are gone': {
    run: async (db) => {
      await db.add(text('harbour', 0, 'm'))
      await db.addMultiple([text('mountain', 0, 'm')])
      await db.update(text('meadow', 0, 'm'))
      await db.update(text('nowhere', 0, 'unknown'))
      return [
        await ids(db.searchForMessage(['harbour'])),
        await ids(db.searchForMessage(['mountain'])),
        await ids(db.searchForMessage(['meadow'])),
        await db.getById('unknown'),
      ]
    },
    gives: [[], [], ['m'], null],
  },
  'what says nothing or belongs nowhere isn’t stored; a guarded write needs neighbours': {
    run: async (db) => {
      await db.addMultiple([message('empty', { body: '' }), message('')])
      await db.addIfSessionMessagesAreStored(message('first'))
      const before = await db.peek('s')
      await db.add(message('m'))
      await db.addIfSessionMessagesAreStored(message('second', { timestamp: at(1) }))
      return [before, await ids(db.get('s'))]
    },
    gives: [false, ['second', 'm']],
  },
  'a status reaches the earlier messages of the list that had got less far': {
    run: async (db) => {
      const status = (id: string, second: number, value: string, fields = {}) =>
        message(id, { timestamp: at(second), body: { content: id, status: value }, ...fields })
      await db.addMultiple([
        status('failed', 1, 'failed'),
        status('sent', 2, 'sent'),
        status('seen', 3, 'seen'),
        status('named', 4, 'sent'),
        status('later', 5, 'sent'),
        status('elsewhere', 1, 'sent', { session_id: 'other' }),
        status('reply', 1, 'sent', { thread_id: 'sent' }),
      ])
      await db.updateStatusCumulative('named', 'delivered')
      await db.updateStatus('later', 'sent', at(6))
      const all = [...(await db.get('s')), ...(await db.getFromThread('sent')), ...(await db.get('other'))]
      return all.map(({ id, body, timestamp }) => `${id} ${String(body.status)} ${timestamp - at(0)}`)
    },
    gives: [
      'later sent 6000000000',
      'named delivered 4000000000',
      'seen seen 3000000000',
      'sent delivered 2000000000',
      'failed failed 1000000000',
      'reply sent 1000000000',
      'elsewhere sent 1000000000',
    ],
  },
  'a deleted message keeps its place and loses its words': {
    run: async (db) => {
      await db.addMultiple([text('harbour', 1, 'a'), text('harbour', 2, 'b'), text('harbour', 3, 'c')])
      await db.add(message('d', { session_id: 'other', body: 'harbour' }))
      await db.markAsDeletedIfExists('a')
      await db.markMultipleAsDeletedForSession('s', ['b', 'd'])
      await db.markMultipleAsDeletedForSession('s', [])
      const deleted = (await db.get('s')).map(({ id, body }) => [id, body.deleted, body.content])
      return [deleted, await sorted(db.searchForMessage(['harbour']))]
    },
    gives: [
      [
        ['c', 0, 'harbour'],
        ['b', 1, ''],
        ['a', 1, ''],
      ],
      ['c', 'd'],
    ],
  },
  'clearing takes the main list, and the replies when asked': {
    run: async (db) => {
      await db.addMultiple([...conversation, message('old', { thread_id: 'm1', timestamp: at(1) })])
      await db.clearFromThread('m1', at(5))
      await db.clear('s')
      const left = [await ids(db.get('s')), await ids(db.getFromThread('m1'))]
      await db.clear('s', true)
      return [...left, await db.peek('s'), await db.peek('other')]
    },
    gives: [[], ['reply'], false, true],
  },
  'the event that added the user is found': {
    run: async (db) => {
      const event = (id: string, name: string, second: number) =>
        message(id, { type: 'event', timestamp: at(second), body: { event: name, status: 'sent' } })
      await db.addMultiple([
        event('first', 'added', 1),
        event('e', 'group_renamed', 3),
        event('again', 'added', 2),
      ])
      return [await ids(db.getLastAddedEvent('s')), await ids(db.getLastAddedEvent('other'))]
    },
    gives: [['again'], []],
  },

  'a word is found by its beginning, the newest of the best first': {
    run: search(
      [
        text('The Harbour at night', 1),
        text('harbours', 3),
        text('unharbour', 4),
        text('a quiet harbour', 2),
      ],
      'harbour',
    ),
    gives: ['harbours', 'a quiet harbour', 'The Harbour at night'],
  },
  'more of the words rank higher than newer': {
    run: search(
      [text('blue harbour', 1), text('harbour', 2), text('blue', 3), text('green', 4)],
      'harbour',
      'blue',
    ),
    gives: ['blue harbour', 'blue', 'harbour'],
  },
  'a phrase is found as it stands; a word beside it only ranks': {
    run: search(
      [text('the blue harbour', 1), text('blue harbour, green', 0), text('harbour, blue green', 3)],
      '"blue harbour"',
      'green',
    ),
    gives: ['blue harbour, green', 'the blue harbour'],
  },
  'every phrase must be there, whatever signs it holds': {
    run: async (db) => {
      await db.addMultiple([text('blue harbour', 1), text('blue harbour, 5" green hill', 2)])
      const searches = [['"blue harbour"', '"green hill"'], ['"5" green"'], ['"green\0hill"']]
      return Promise.all(searches.map((patterns) => ids(db.searchForMessage(patterns))))
    },
    gives: Array.from({ length: 3 }, () => ['blue harbour, 5" green hill']),
  },
  'a pasted text of 1,100 words is searched for like a short one': {
    run: async (db) => {
      const words = Array.from({ length: 1100 }, (_, index) => `w${index}x`)
      await db.addMultiple([text('w7x, w1099x,', 1), text('w8x,', 2), text('other', 3)])
      const searches = [words, words.map((word) => `${word},`), [`"@anna ${words.join(' ')}"`]]
      return Promise.all(searches.map((patterns) => ids(db.searchForMessage(patterns))))
    },
    gives: [['w7x, w1099x,', 'w8x,'], ['w7x, w1099x,', 'w8x,'], []],
  },
  'what the full-text index can’t answer is found in the text, letter for letter': {
    run: async (db) => {
      const bodies = ['50% off', '50 off', 'a_b!', 'a b!', 'axb!', 'привет', 'this or that', "it's", 'x*"y']
      await db.addMultiple(bodies.map((body, index) => text(body, index)))
      const patterns = ['50%', 'a_b!', 'риве', 'OR', "t's", '*"', '-', '"; DROP TABLE messages; --']
      return Promise.all(patterns.map((pattern) => ids(db.searchForMessage([pattern]))))
    },
    gives: [['50% off'], ['a_b!'], ['привет'], ['this or that'], ["it's"], ['x*"y'], [], []],
  },
  'mentions are found by name': {
    run: async (db) => {
      await db.addMultiple([
        text('ask [u1:Anna Lee] today', 1, 'anna'),
        text('ask [u2:Ben] today', 2, 'ben'),
        text('anna is not mentioned', 3, 'plain'),
      ])
      return [
        await ids(db.searchForMessage(['@anna'])),
        await ids(db.searchForMessage(['"ask @anna lee"'])),
        await ids(db.searchForMessage(['"@anna today"'])),
        await ids(db.searchForMessage(['"@ben today"'])),
      ]
    },
    gives: [['plain', 'anna'], ['anna'], [], ['ben']],
  },
  'a file is found by its name, a voice message when it is asked for': {
    run: async (db) => {
      const voice = message('v', { type: 'voice', body: { content: { name: 'plan.ogg' } } })
      await db.addMultiple([file('f1', 'Harbour plan.pdf'), file('f2', 'size.txt'), voice])
      return [
        await ids(db.searchForMessage(['arbour'])),
        await ids(db.searchForMessage(['plan'])),
        await ids(db.searchForMessage(['"harbour plan.pdf"'])),
        await ids(db.searchForMessage(['"plan"'])),
        await ids(db.searchForMessage(['size'])),
        await sorted(db.searchForMessage(['plan'], true)),
      ]
    },
    gives: [['f1'], ['f1'], ['f1'], [], ['f2'], ['f1', 'v']],
  },
  'of very many matches the hundred best come back': {
    run: async (db) => {
      const many = Array.from({ length: 2500 }, (_, index) =>
        text('harbour', (index * 7) % 2500, `m${index}`),
      )
      // Stored among the others, and older than all of them.
      many.splice(1000, 0, text('a blue harbour', -5))
      await db.addMultiple(many)
      const newest = await db.searchForMessage(['harbour'])
      const [best] = await db.searchForMessage(['harbour', 'blue'])
      return [newest.length, newest[0]?.timestamp, newest[99]?.timestamp, best?.id]
    },
    gives: [100, at(2499), at(2400), 'a blue harbour'],
  },

  'threads come back with what the engine remembers in them': {
    run: async (db) => {
      const remembered = { unread: 2, initialMessageFetchDone: true, numOfNewMessagesSinceLogin: 3 }
      await db.updateMultiple([thread('t1', remembered), thread('t2', { session_id: 'other', unread: 5 })])
      const [first] = await db.getMultipleBySessionId('s')
      const counts = [await db.getSessionUnreadCount('s'), await db.getTotalUnreadCount()]
      await db.setUnreadCount('t2', 0)
      await db.markAsMuted('t2')
      const changed = await db.getThreadById('t2')
      await db.markAsUnmuted('t2')
      await db.deleteSingle('t1')
      const left = (await db.getAll()).map(({ id, muted }) => [id, muted])
      await db.deleteAllFromSession('other')
      return [first, counts, changed?.unread, changed?.muted, left, await db.getThreadById('t2')]
    },
    gives: [
      {
        id: 't1',
        session_id: 's',
        name: 'about t1',
        origin: 'anna',
        unread: 2,
        muted: false,
        initialMessageFetchDone: true,
        hasNewMessagesSinceLastSync: false,
        numOfNewMessagesSinceLogin: 3,
      },
      [2, 7],
      0,
      true,
      [['t2', false]],
      null,
    ],
  },
  'sessions come back with their last and their pinned message': {
    run: async (db) => {
      await db.addMultiple(conversation)
      await db.markAsDeletedIfExists('m5.5')
      await db.updateEditStatus('m5', 'edited', at(6), 'text')
      const pinned = Object.assign(message('m1'), { user_id: 'ben', pin_timestamp: String(at(7)) })
      const group = { name: 'Quay', admin: 'ben', participant_count: 3, active: true, muted: true }
      await db.updateMultipleAndSaveTimestamp(
        [
          session('s', { type: 'group_chat', group, pinned_message: pinned, pinned_timestamp: at(8) }),
          session('empty', { unread: 4, marked_unread: true }),
        ],
        at(9),
      )
      const [whole, empty] = (await db.getAllSessions()).sort((a, b) => b.id.localeCompare(a.id))
      return [
        await db.getTimestamp(),
        [
          whole?.message?.id,
          whole?.message?.edited,
          whole?.pinned_message?.id,
          whole?.pinned_message?.user_id,
        ],
        [whole?.pinned_message?.pin_timestamp, whole?.pinned_timestamp, whole?.group],
        [empty?.unread, empty?.marked_unread, empty?.remote, empty?.message, empty?.group],
      ]
    },
    gives: [
      at(9),
      ['m5', false, 'm1', 'ben'],
      [
        String(at(7)),
        at(8),
        {
          name: 'Quay',
          admin: 'ben',
          participant_count: 3,
          active: 1,
          muted: true,
          group_type: 'standard',
          icon: '',
        },
      ],
      [4, true, 'anna', null, undefined],
    ],
  },
  'one session tells what a synchronisation compares; deleted ones are gone': {
    run: async (db) => {
      const group = { participants_hash: 'h1' }
      await db.insertSessions([session('a', { type: 'group_chat', group }), session('b'), session('c')])
      await db.upsert(session('a', { type: 'group_chat', group: { participants_hash: 'h2' } }))
      await db.deleteMultiple(['b', ''])
      await db.deleteMultiple()
      await db.insertSessions()
      const { id, group: stored } = await db.getSession('a')
      return [id, stored, (await db.getSession('b')).id, (await db.getAllSessions()).length]
    },
    gives: ['a', { participants_hash: 'h2' }, '', 2],
  },
  'participants are kept once each': {
    run: async (db) => {
      await db.addParticipants('s', [{ user_id: 'anna' }, { user_id: 'ben' }])
      await db.addParticipant('s', 'anna')
      await db.deleteParticipant('s', 'ben')
      const left = await db.getParticipants('s')
      await db.clearParticipants('s')
      return [left, await db.getParticipants('s')]
    },
    gives: [[{ user_id: 'anna' }], []],
  },
  'the newest 200 calls come back, and deleting takes the second itself': {
    run: async (db) => {
      const call = (second: number, duration = 0) =>
        new CallHistoryItem({
          id: `c${second}`,
          remoteNumber: '201',
          remoteName: 'Ben',
          duration,
          timestamp: second,
          direction: 2,
          type: 0,
          contact_info: { provider_id: 'plm' },
        })
      await db.addMultipleCallHistoryItems(Array.from({ length: 250 }, (_, index) => call(index)))
      await db.addCallHistoryItem(call(249, 7))
      await db.saveCallHistoryTimestamp(1_700_000_000_123)
      const calls = await db.getAllCallHistory()
      await db.deleteOlderCallHistory(50)
      await db.deleteOlderCallHistory(247)
      const left = (await db.getAllCallHistory()).map(({ id }) => id)
      const { duration, missed, contactInfo } = calls[0] as CallHistoryItem
      return [calls.length, duration, missed, contactInfo, left, await db.getCallHistoryTimestamp()]
    },
    gives: [200, 7, true, { provider_id: 'plm', providerId: 'plm' }, ['c249', 'c248'], 1_700_000_000_123],
  },
  'a meeting’s chat is paged from its end, and an unreadable date keeps nothing out': {
    run: async (db) => {
      const chat = (index: number, created: string) => ({
        meeting_id: 'q',
        message_id: `q${index}`,
        from: '',
        type: 'text',
        created_at: created,
        body: '',
        file_extension: '',
        file_name: '',
        file_url: '',
        file_size: 0,
      })
      const minutes = Array.from({ length: 59 }, (_, index) =>
        chat(index, `2026-01-02T10:${String(index).padStart(2, '0')}:00Z`),
      )
      await db.addMeetingMessages([...minutes, chat(99, 'soon')])
      const pages = await Promise.all(
        [0, 1, 2].map((page) => db.getMeetingMessages({ meetingId: 'q', page })),
      )
      await db.deleteMeetingMessages('q')
      const after = await db.getMeetingMessages({ meetingId: 'q', page: 0 })
      return [...pages, after].map((page) => [page.length, page[0]?.message_id, page.at(-1)?.message_id])
    },
    gives: [
      [50, 'q9', 'q58'],
      [10, 'q99', 'q8'],
      [0, undefined, undefined],
      [0, undefined, undefined],
    ],
  },
  'a meeting’s participants belong to the meeting they are stored for': {
    run: async (db) => {
      const ben = {
        meeting_id: 'wrong',
        uuid: 'u',
        name: 'Ben',
        avatar: '',
        role: 10,
        is_external_ivr: 0,
        tenant_id: 1,
        extension: '201',
      }
      await db.addMeetingParticipants('q', [ben])
      const stored = await db.getMeetingParticipants('q')
      await db.deleteMeetingParticipants('q')
      return [stored.map(({ meeting_id: id, name }) => [id, name]), await db.getMeetingParticipants('q')]
    },
    gives: [[['q', 'Ben']], []],
  },
  'SMS keep their times to the last digit': {
    run: async (db) => {
      const sms = (uid: string, timestamp: bigint) => ({ uid, session_id: 'x', timestamp, message: uid })
      const exact = 1_700_000_000_123_456_789n
      await db.upsertSmsMessages([sms('b', exact), sms('a', exact - 1n), sms('c', exact + 1n)])
      await db.updateSmsSessionLastMessageTimestamp('x', exact)
      await db.updateSmsSessionsAndSaveTimestamp([{ id: 'x', last_message: sms('b', exact) }], exact)
      const older = await db.getOlderSmsMessages({ sessionId: 'x', oldestTimestamp: exact + 1n })
      await db.deleteSmsMessage('c')
      return [
        [await db.getSmsTimestamp(), await db.getSmsSessionLastMessageTimestamp('x')],
        older.map(({ uid }) => uid),
        (await db.getSmsMessagesBySessionId('x')).map(({ uid }) => uid),
        await db.getSmsMessageById('b'),
        await db.getSmsSessionById('x'),
      ]
    },
    gives: [
      [1_700_000_000_123_456_789n, 1_700_000_000_123_456_789n],
      ['b', 'a'],
      ['a', 'b'],
      { uid: 'b', session_id: 'x', timestamp: 1_700_000_000_123_456_789n, message: 'b' },
      {
        id: 'x',
        last_message: { uid: 'b', session_id: 'x', timestamp: '1700000000123456789', message: 'b' },
      },
    ],
  },
  'SMS conversations are stored and deleted by id': {
    run: async (db) => {
      await db.updateSmsSessions([{ id: 'a' }, { id: 'b' }, { id: 'c' }, { id: 'd' }])
      await db.updateSmsSession({ id: 'a', unread: 1 })
      await db.deleteSmsSessions(['b', 'c'])
      await db.deleteSmsSession({ id: 'd' })
      await db.updateSmsTimestamp(5n)
      const nothing = [await db.getSmsSessionById('b'), await db.getSmsMessageById('m')]
      return [await db.getAllSmsSessions(), await db.getSmsTimestamp(), ...nothing]
    },
    gives: [[{ id: 'a', unread: 1 }], 5n, null, null],
  },
  'a new store has no marks; settings are kept until they are deleted': {
    run: async (db) => {
      const marks = [await db.getTimestamp(), await db.getSmsTimestamp(), await db.getCallHistoryTimestamp()]
      await db.setSettingValue('ringtone', 'a')
      await db.setSettingValue('ringtone', '1')
      const stored = await db.getSettingValue('ringtone')
      await db.deleteSettingValue('ringtone')
      return [marks, stored, await db.getSettingValue('ringtone')]
    },
    gives: [[0n, 0n, 0], '1', null],
  },
}
