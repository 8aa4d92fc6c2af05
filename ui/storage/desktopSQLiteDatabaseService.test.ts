/*
 * Runs the shared store contract against the desktop store, then tests what happens when the host
 * or the file lets it down. The stores write SQLite files in one temporary folder, which is
 * removed after the last test. Failures are staged from outside the store: by wrapping the host's
 * `writeBatch`, by limiting the file's size, by spoiling rows with plain SQL or by a trigger. The
 * tests then read back through the store what survived.
 */
import '#ui/testing/page.ts'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, describe, expect, test, vi } from 'vitest'
import { CallHistoryItem } from '#ui/calls/records/callHistoryItem.ts'
import { databaseHost } from '#e2e/storage/databaseHost.ts'
import { DesktopSQLiteDatabaseService } from '#ui/storage/desktopSQLiteDatabaseService.ts'
import { contract } from '#ui/storage/testing/contract.ts'
import { at, file, message, session } from '#ui/storage/testing/records.ts'

vi.spyOn(console, 'debug').mockReturnValue()

const folder = mkdtempSync(join(tmpdir(), 'store-'))
afterAll(() => rmSync(folder, { recursive: true }))

/**
 * The folder is shared, so the counter gives stores opened without a name a file of their own.
 */
let stores = 0
async function openStore(name = `store-${++stores}.db`, host = databaseHost(folder)) {
  const store = new DesktopSQLiteDatabaseService(name, host)
  await store.initialize()
  return store
}

describe('the contract', () => {
  // A contract entry holds a `run` that works on a fresh store and the result that it `gives`. Its
  // key becomes the test's name.
  test.each(Object.entries(contract))('%s', async (_, { run, gives }) => {
    expect(await run(await openStore())).toEqual(gives)
  })
})

test('a rewritten message keeps the place of its file, until that is forgotten', async () => {
  const store = await openStore()
  expect(await store.getFilePath('m')).toBeNull()
  // The path is stored before there is a message with that id, so neither adding nor updating the
  // message may reset it.
  await store.updateFilePath('m', 'plan (2).pdf')
  await store.add(file('m', 'plan.pdf'))
  await store.update(file('m', 'plan.pdf'))
  expect(await store.getFilePath('m')).toBe('plan (2).pdf')
  await store.updateFilePath('m', '')
  expect(await store.getFilePath('m')).toBeNull()
})

test('a bulk load whose second batch fails says so, and keeps the first', async () => {
  const host = databaseHost(folder)
  let batches = 0
  const writeBatch: typeof host.writeBatch = (statements = []) => {
    const isLoad = statements[0]?.sql.startsWith('INSERT INTO messages ')
    // Only batches that begin by inserting messages are counted, so the schema's set-up doesn't
    // shift the number. The second is refused without reaching the host, and later ones pass
    // again.
    return isLoad && ++batches === 2 ? Promise.reject(new Error('disk full')) : host.writeBatch(statements)
  }
  const store = await openStore(undefined, { ...host, writeBatch })
  // The load is split into batches of 500, so 1001 messages need three. The second one fails and
  // the third isn't written, which leaves 500. The repeated load writes those 500 again without
  // doubling them and ends at 1001.
  const messages = Array.from({ length: 1001 }, (_, id) => message(`m${id}`))
  await expect(store.addMultiple(messages)).rejects.toThrow('disk full')
  expect(await store.get('s')).toHaveLength(500)
  await store.addMultiple(messages)
  expect(await store.get('s')).toHaveLength(1001)
})

test('on a full disk all goes on in memory, and what came is in the file when there is room again', async () => {
  const host = databaseHost(folder)
  const limitPages = (count: number) => host.query(`PRAGMA max_page_count = ${count}`)
  const writeBatch: typeof host.writeBatch = (statements) =>
    host.writeBatch(statements).catch(async (error: unknown) => {
      // The first batch that fails lifts the limit, so there is room again by the time the rows
      // are to go into the file. The error is still passed on, since the store has to learn of the
      // full disk.
      await limitPages(1e6)
      throw error
    })
  const store = await openStore('full.db', { ...host, writeBatch })
  // SQLite doesn't cut the limit below the file's present size, so 1 means that the file can't
  // grow any more. The schema needs pages too, so this comes after the opening.
  await limitPages(1)
  await store.addMultiple(Array.from({ length: 300 }, (_, id) => message(`m${id}`)))
  expect(await store.get('s')).toHaveLength(300)

  // A second connection sees only what is in the file: 0 messages while the store shows 300 from
  // memory, and all 300 once the first host has connected to the file again.
  const reader = databaseHost(folder)
  await reader.connectDatabase('full.db')
  const count = 'SELECT count(*) AS messages FROM messages'
  expect(await reader.query(count)).toEqual([{ messages: 0 }])
  await host.connectDatabase('full.db')
  expect(await reader.query(count)).toEqual([{ messages: 300 }])
})

test('a record that can’t be read takes neither its session nor its neighbours away', async () => {
  const host = databaseHost(folder)
  const store = await openStore(undefined, host)
  await store.insertSessions([session('s'), session('t')])
  await store.add(message('e', { type: 'event', body: { event: 'renamed' } }))
  // This hits every row of the table, so it has to run while the event is the only message.
  await host.write("UPDATE messages SET metadata = '{'")
  await host.write("UPDATE sessions SET remote = x'00' WHERE id = 's'")
  // The spoiled event was the last message of `s`. The session is still listed, with null in its
  // place.
  expect(await store.getAllSessions()).toMatchObject([{ id: 's', message: null }, { id: 't' }])
  await store.addMultiple([message('m'), message('r', { thread_id: 'm' }), message('x', { thread_id: 'e' })])
  await store.upsertSmsMessages(['a', 'b'].map((uid) => ({ uid, session_id: 's', timestamp: at(0) })))
  // The only reply in the thread of `e` becomes unreadable, so that thread drops out of the newest
  // replies and `r` alone is left.
  await host.write("UPDATE messages SET timestamp = 'undefined' WHERE id = 'x'")
  await host.write("UPDATE sms_messages SET data = '{' WHERE uid = 'a'")
  const call = {
    remoteNumber: '12',
    remoteName: '',
    duration: 5,
    timestamp: 1,
    direction: 0,
    type: 0,
  } as const
  await store.addMultipleCallHistoryItems(['a', 'b'].map((id) => new CallHistoryItem({ ...call, id })))
  await host.write("UPDATE call_history SET data = '{' WHERE id = 'a'")
  // `toMatchObject` also compares the length of arrays, so these lines prove that the spoiled
  // records are left out. The replies `r` and `x` don't belong to the main list anyway.
  expect(await store.get('s')).toMatchObject([{ id: 'm' }])
  expect(await store.getLastThreadsMessages()).toMatchObject([{ id: 'r' }])
  expect(await store.getSmsMessagesBySessionId('s')).toMatchObject([{ uid: 'b' }])
  expect(await store.getAllCallHistory()).toMatchObject([{ id: 'b' }])
})

test('sessions that can’t be stored leave the mark where it was', async () => {
  const host = databaseHost(folder)
  const store = await openStore(undefined, host)
  await store.updateMultipleAndSaveTimestamp([session('a')], at(1))
  // The trigger refuses a single session, `b0`, which comes first in both lists below.
  await host.write(
    `CREATE TRIGGER refuse BEFORE INSERT ON sessions WHEN new.id = 'b0' BEGIN SELECT raise(ABORT, 'disk full'); END`,
  )
  const many = Array.from({ length: 600 }, (_, index) => session(`b${index}`))
  // One refused session is tried alone and then among 600. Both calls resolve, yet the mark stays
  // at 1 and none of the other 599 is kept. A mark moved to 2 would claim that sessions which were
  // never stored are synchronised.
  for (const sessions of [many.slice(0, 1), many]) {
    await store.updateMultipleAndSaveTimestamp(sessions, at(2))
    expect(await store.getTimestamp()).toBe(at(1))
  }
  expect(await store.getAllSessions()).toHaveLength(1)
})
