// Storing, reading and changing messages.
import { conversation, ids, sorted, text, type Case } from '#ui/storage/testing/cases/case.ts'
import { at, file, message } from '#ui/storage/testing/records.ts'

export const messageCases: Record<string, Case> = {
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
  'of a pile of accents that was stored once, a few come back': {
    run: async (db) => {
      await db.add(text(`a${'\u0301'.repeat(5000)}`, 1, 'm'))
      return [String((await db.getById('m'))?.body.content).length, (await db.get('s')).length]
    },
    gives: [9, 1],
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
}
