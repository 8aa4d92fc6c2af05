/*
 * Drives the store factory through sign-ins, sign-outs, early opening and damaged files, with
 * database files in a temporary folder. `initDatabase` and `disconnectDatabase` play the session,
 * and the factory is then asked what it holds. That state lives in its module and outlasts a test,
 * so the clean-up after a test ends the session before the folder goes. Several tests act in the
 * middle of an opening, where it matters which calls are awaited and which are not.
 */
import '#ui/testing/desktopPage.ts'
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { databaseHost } from '#e2e/storage/databaseHost.ts'
import { disconnectDatabase, initDatabase } from '#ui/chat/engine/chatDatabase.ts'
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { logger } from '#ui/foundation/logger.ts'
import { DatabaseServiceFactory } from '#ui/storage/databaseServiceFactory.ts'
import { message } from '#ui/storage/testing/records.ts'

vi.spyOn(console, 'debug').mockReturnValue()
vi.spyOn(console, 'error').mockReturnValue()

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'factory-'))
  // The factory has imported this very object, so its methods are overwritten in place. That also
  // replaces the ones an earlier test put there.
  Object.assign(desktopAPI!, databaseHost(folder))
})
afterEach(() => {
  disconnectDatabase()
  rmSync(folder, { recursive: true })
})

test('who asks before the sign-in gets the user’s store', async () => {
  // Without a name `create` waits until a sign-in names a file, so this promise must not be
  // awaited before `initDatabase`.
  const early = DatabaseServiceFactory.create()
  expect(() => DatabaseServiceFactory.get()).toThrow('Database not initialzied')
  await initDatabase('anna.db')
  expect((await early).dbName).toBe('anna.db')
  expect(DatabaseServiceFactory.get()).toBe(await early)
  // While a store is held the name is ignored: no second file is opened.
  expect(await DatabaseServiceFactory.create('other.db')).toBe(await early)
})

test('a store that was opened ahead is the one of its user, and of nobody else', async () => {
  const anna = await DatabaseServiceFactory.openAhead('anna.db')
  expect(() => DatabaseServiceFactory.get()).toThrow('Database not initialzied')
  await initDatabase('anna.db')
  expect(DatabaseServiceFactory.get()).toBe(anna)
  disconnectDatabase()

  // Ben's sign-in finds a file opened ahead under another name, lets it go and opens its own. The
  // released store then rejects a bulk write.
  const early = await DatabaseServiceFactory.openAhead('anna.db')
  await initDatabase('ben.db')
  expect(DatabaseServiceFactory.get().dbName).toBe('ben.db')
  await expect(early.addMultiple([message('late')])).rejects.toThrow('The database is closed')
})

test('the host reads ahead in the file that the sign-in then goes on with', async () => {
  // This first opening leaves a file with its schema in place, so that the query sent ahead has
  // something to read.
  await initDatabase('anna.db')
  disconnectDatabase()
  const connect = vi.spyOn(desktopAPI!, 'connectDatabase')
  const query = vi.spyOn(desktopAPI!, 'query')
  const opening = DatabaseServiceFactory.openAhead('anna.db')
  // Nothing has been awaited since `openAhead`, so both calls must have gone to the host at once,
  // before the store's code is loaded.
  expect([connect.mock.calls.length, query.mock.calls.length]).toEqual([1, 1])
  expect(await query.mock.results[0]?.value).toHaveLength(1)
  await Promise.all([opening, initDatabase('anna.db')])
  // Opening the file a second time would lose what was read ahead.
  expect(connect).toHaveBeenCalledOnce()
})

test('what one user’s page still writes reaches neither the next user’s file nor the log', async () => {
  await initDatabase('anna.db')
  const late = DatabaseServiceFactory.get()
  await initDatabase('ben.db')
  const told = [vi.spyOn(logger.database, 'warn'), vi.spyOn(logger.database, 'error')]
  // A single `add` to a released store resolves without storing anything, while `addMultiple` has
  // to reject, because its callers rely on hearing that not everything was stored.
  await late.add(message('late'))
  expect(await late.getById('late')).toBeNull()
  for (const log of told) expect(log).not.toHaveBeenCalled()
  await expect(late.addMultiple([message('late')])).rejects.toThrow('The database is closed')
  expect(await DatabaseServiceFactory.get().get('s')).toEqual([])
})

test('a session that ends before its store is opened leaves the file alone', async () => {
  const opening = initDatabase('anna.db')
  // The store isn't built yet, so there is nothing to release. The holding only remembers that it
  // was let go, and gives up before it asks the host for the file, which is why no file appears.
  disconnectDatabase()
  await expect(opening).rejects.toThrow('The session ended')
  expect(existsSync(join(folder, 'anna.db'))).toBe(false)
})

test('a session that ends while its store is being opened leaves nothing open', async () => {
  const host = databaseHost(folder)
  // The session ends inside the first connection, when the store exists but isn't ready, so this
  // time it is released halfway through its set-up. Later connections go straight to the host.
  const connectDatabase = vi.fn(host.connectDatabase).mockImplementationOnce((name) => {
    disconnectDatabase()
    return host.connectDatabase(name)
  })
  Object.assign(desktopAPI!, { ...host, connectDatabase })
  await expect(initDatabase('anna.db')).rejects.toThrow('The database is closed')
  expect(() => DatabaseServiceFactory.get()).toThrow('Database not initialzied')
  await initDatabase('ben.db')
  expect(DatabaseServiceFactory.get().dbName).toBe('ben.db')
})

test('a store that can’t be opened is forgotten, and the next try can succeed', async () => {
  const connectDatabase = vi.fn().mockRejectedValueOnce(new Error('disk full'))
  const host = databaseHost(folder)
  Object.assign(desktopAPI!, {
    ...host,
    connectDatabase: connectDatabase.mockImplementation(host.connectDatabase),
  })
  // This error doesn't read as damage, so it is passed on and the file isn't set aside. The failed
  // holding is dropped as well; otherwise the next sign-in would get the same rejected promise.
  await expect(initDatabase('anna.db')).rejects.toThrow('disk full')
  expect(DatabaseServiceFactory.takeReplacement()).toBe(false)
  await initDatabase('anna.db')
  expect(DatabaseServiceFactory.get().dbName).toBe('anna.db')
})

test('a synchronisation from the start begins with an empty store', async () => {
  await initDatabase('anna.db')
  const old = DatabaseServiceFactory.get()
  await old.add(message('m'))
  DatabaseServiceFactory.disconnect()
  // After its release the store still carries out `clearDatabase`, and this must finish before the
  // file is opened again.
  await old.clearDatabase()
  await initDatabase('anna.db')
  expect(await DatabaseServiceFactory.get().peek('s')).toBe(false)
})

test('a file that is no database is set aside, and its user is told once', async () => {
  // These 6000 bytes don't start with SQLite's header, so the opening itself fails with damage.
  const bytes = 'no database '.repeat(500)
  writeFileSync(join(folder, 'anna.db'), bytes)
  await initDatabase('anna.db')
  await DatabaseServiceFactory.get().add(message('m'))
  disconnectDatabase()
  // The replacement is remembered under its file's name. Asking during Ben's session gives false
  // and leaves the news for Anna.
  await initDatabase('ben.db')
  expect(DatabaseServiceFactory.takeReplacement()).toBe(false)
  await initDatabase('anna.db')
  expect(await DatabaseServiceFactory.get().peek('s')).toBe(true)
  expect(readFileSync(join(folder, 'anna.db.damaged'), 'utf8')).toBe(bytes)
  expect([1, 2].map(() => DatabaseServiceFactory.takeReplacement())).toEqual([true, false])
})

test('damage that shows only in a session is gone in the next', async () => {
  await initDatabase('anna.db')
  await DatabaseServiceFactory.get().add(message('m'))
  // SQLite counts pages from 1, so page n ends at byte n * 4096. With root page 5, for example,
  // `end` is 20480 and bytes 16384 to 20479 are overwritten.
  const [table] = await desktopAPI!.query("SELECT rootpage FROM sqlite_schema WHERE name = 'messages'")
  // Opening Ben's store waits until Anna's is closed, so her file is complete when its bytes are
  // changed.
  await initDatabase('ben.db')
  const file = join(folder, 'anna.db')
  const end = Number(table?.rootpage) * 4096
  writeFileSync(file, readFileSync(file).fill(0xff, end - 4096, end))
  await initDatabase('anna.db')
  // The opening gets past the broken table, and only reading from it fails. That failure is noted
  // outside the file, and the next opening replaces the file because of the note.
  await expect(DatabaseServiceFactory.get().get('s')).rejects.toThrow('malformed')
  disconnectDatabase()
  await DatabaseServiceFactory.openAhead('anna.db')
  await initDatabase('anna.db')
  expect(await DatabaseServiceFactory.get().get('s')).toEqual([])
  expect(DatabaseServiceFactory.takeReplacement()).toBe(true)
})
