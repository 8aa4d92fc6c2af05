// Calls, meetings, SMS and settings.
import { CallHistoryItem } from '#ui/calls/records/callHistoryItem.ts'
import type { Case } from '#ui/storage/testing/cases/case.ts'

export const otherTableCases: Record<string, Case> = {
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
