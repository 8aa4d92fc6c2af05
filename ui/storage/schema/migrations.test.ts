import '#ui/testing/page.ts'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { databaseHost, type DatabaseMembers } from '#e2e/storage/databaseHost.ts'
import { DesktopSQLiteDatabaseService } from '#ui/storage/desktopSQLiteDatabaseService.ts'
import { runMigrations, type Migration } from '#ui/storage/schema/runMigrations.ts'
import { touchLastMessages } from '#ui/storage/tables/lastMessages.ts'
import { message } from '#ui/storage/testing/records.ts'

vi.spyOn(console, 'debug').mockReturnValue()

let folder: string
beforeEach(() => (folder = mkdtempSync(join(tmpdir(), 'migrations-'))))
afterEach(() => rmSync(folder, { recursive: true }))

const inFile = <Result>(work: (db: DatabaseSync) => Result): Result => {
  const db = new DatabaseSync(join(folder, 'user.db'))
  try {
    return work(db)
  } finally {
    db.close()
  }
}
const open = async (host: DatabaseMembers = databaseHost(folder)) => {
  const store = new DesktopSQLiteDatabaseService('user.db', host)
  await store.initialize()
  return store
}

/** The file as the program first made it: times with an exponent, none of a pin, no thread ids, idle triggers. */
const version0 = `
  CREATE TABLE messages (id TEXT PRIMARY KEY, session_id TEXT, body TEXT, timestamp TEXT, type TEXT, status TEXT,
    origin TEXT, deleted INTEGER, thread_root INTEGER, edited_timestamp TEXT, last_reaction_type INTEGER,
    my_reaction_type INTEGER, reaction_count INTEGER, metadata TEXT, reply_to TEXT, thread_id TEXT);
  CREATE TABLE sessions (id TEXT PRIMARY KEY, type TEXT, unread_count INTEGER, admin TEXT, participant_count INTEGER,
    active INTEGER, group_name TEXT, muted INTEGER, pinned_timestamp TEXT, pinned_message TEXT, group_type INTEGER,
    last_delivered_msg_id TEXT, message_id TEXT, remote TEXT, icon_metadata TEXT, participants_hash TEXT,
    pinned_message_origin TEXT, manual_unread INTEGER);
  CREATE VIRTUAL TABLE messages_fts USING fts5 (body, content = 'messages', content_rowid = 'rowid');
  CREATE TRIGGER messages_fts_ai AFTER INSERT ON messages BEGIN
    INSERT INTO messages_fts (rowid, body) VALUES (new.rowid, new.body); END;
  CREATE TRIGGER messages_fts_ad AFTER DELETE ON messages BEGIN SELECT 1; END;
  CREATE TRIGGER messages_fts_au AFTER UPDATE ON messages BEGIN SELECT 1; END;
  INSERT INTO sessions (id, type, pinned_message, pinned_timestamp) VALUES ('s', 'chat', 'm', '1.7e+18');
  INSERT INTO messages (id, session_id, body, timestamp, type, status, origin, deleted, thread_id)
    VALUES ('m', 's', 'harbour', '1700000000000000001', 'text', 'seen', 'anna', 0, NULL),
      ('gone', 's', 'harbour', '1700000000000000000', 'text', 'seen', 'anna', 0, NULL);
  DELETE FROM messages WHERE id = 'gone';`
const version1 = `${version0}
  ALTER TABLE sessions ADD COLUMN pinned_message_timestamp INTEGER; PRAGMA user_version = 1;`
const version2 = `${version1}
  UPDATE messages SET thread_id = '' WHERE thread_id IS NULL; PRAGMA user_version = 2;`

test.each([
  ['the first version', version0],
  ['version 1', version1],
  ['version 2', version2],
])('a file of %s keeps its messages and finds them', async (_, statements) => {
  inFile((db) => db.exec(statements))
  const readAhead = () => inFile((db) => db.prepare(touchLastMessages).get()?.length)
  // Without its index, the read ahead would look through all messages for each session. So it does nothing in an older
  // file.
  expect(readAhead()).toBe(0)
  const store = await open()
  expect(readAhead()).toBe('harbour'.length)
  const pinned = { pinned_timestamp: 1_700_000_000_000_000_000n, pinned_message: { id: 'm' } }
  expect(await store.getAllSessions()).toMatchObject([pinned])
  expect(await store.get('s')).toHaveLength(1)
  await store.updateEditStatus('m', 'meadow', 5n, 'text')
  expect(await store.searchForMessage(['harbour'])).toEqual([])
  expect(await store.searchForMessage(['meadow'])).toHaveLength(1)
  expect(inFile((db) => db.prepare('PRAGMA user_version').get())).toEqual({ user_version: 3 })
})

test('a new file is at the latest version, and opening it again changes nothing', async () => {
  await (await open()).add(message('m'))
  expect(inFile((db) => db.prepare('PRAGMA user_version').get())).toEqual({ user_version: 3 })
  const schema = () => inFile((db) => db.prepare('SELECT name, sql FROM sqlite_schema ORDER BY name').all())
  const before = schema()
  expect(await (await open()).get('s')).toHaveLength(1)
  expect(schema()).toEqual(before)
})

test('a migration that fails stops the later ones and is tried again', async () => {
  let version = 1
  let isBroken = true
  const ran: string[] = []
  const executor = {
    getSchemaVersion: () => Promise.resolve(version),
    setSchemaVersion: (next: number) => Promise.resolve(void (version = next)),
    columnExists: () => Promise.resolve(false),
    executeSql: (sql: string) => {
      ran.push(sql)
      return isBroken && sql === 'two' ? Promise.reject(new Error('locked')) : Promise.resolve()
    },
  }
  const migrations: Migration[] = ['one', 'two', 'three'].map((sql, index) => ({
    version: index + 1,
    description: sql,
    sql: [sql],
  }))
  expect(await runMigrations(executor, migrations)).toBe(false)
  expect([version, ran]).toEqual([1, ['two']])
  isBroken = false
  expect(await runMigrations(executor, migrations)).toBe(true)
  expect([version, ran]).toEqual([3, ['two', 'two', 'three']])
})

test('a full-text index that couldn’t be rebuilt is rebuilt at the next opening', async () => {
  inFile((db) => db.exec(version2))
  const host = databaseHost(folder)
  const write: DatabaseMembers['write'] = (sql, params) =>
    sql.includes("'rebuild'") ? Promise.reject(new Error('disk full')) : host.write(sql, params)
  expect(await (await open({ ...host, write })).getSettingValue('fts_rebuild_messages_fts')).toBeNull()
  expect(await (await open()).getSettingValue('fts_rebuild_messages_fts')).toBe('1')
})

test('the index switch drops three indexes and keeps the one that pages need', async () => {
  const indexes = () =>
    inFile((db) => db.prepare("SELECT name FROM sqlite_schema WHERE name LIKE 'idx_%_timestamp'").all())
      .map(({ name }) => String(name))
      .filter((name) => name.startsWith('idx_messages'))
  await open()
  expect(indexes()).toHaveLength(3)
  localStorage.setItem('chat-db-indexes', 'off')
  await open()
  expect(indexes()).toEqual(['idx_messages_session_thread_timestamp'])
  localStorage.setItem('chat-db-indexes', 'OFF')
  await open()
  expect(indexes()).toHaveLength(3)
})
