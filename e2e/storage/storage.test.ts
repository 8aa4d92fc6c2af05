// The message store in the places where the program keeps it: in the browser's private files, and in the host's file while
// the host is killed.
import '#ui/testing/page.ts'
import { globSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { openBrowser } from '#e2e/browser.ts'
import { openProgram } from '#e2e/program.ts'
import { signIn } from '#e2e/signIn.ts'
import { startDatabaseProcess } from '#e2e/storage/databaseProcess.ts'
import { openStoreBrowser, type StoreBrowser } from '#e2e/storage/storePage.ts'
import { userIdOf } from '#sandbox/company/company.ts'
import { startSandbox } from '#sandbox/index.ts'
import { DesktopSQLiteDatabaseService } from '#ui/storage/desktopSQLiteDatabaseService.ts'
import { contract } from '#ui/storage/testing/contract.ts'
import { at, message } from '#ui/storage/testing/records.ts'

describe('in a browser', () => {
  let browser: StoreBrowser
  let page: Page
  beforeAll(async () => {
    browser = await openStoreBrowser()
    page = await browser.open()
  })
  afterAll(() => browser.close())

  test.each(Object.entries(contract))('%s', async (name, { gives }) => {
    expect(await page.evaluate((one) => store.runCase(one), name)).toEqual(gives)
  })

  test('a tab that is closed in the middle of a write leaves the last complete file', async () => {
    const batchSize = 10
    let before = 0
    for (let tab = 0; tab < 5; tab++) {
      const closing = await browser.open()
      const [count = 0, found = 0] = await closing.evaluate(() => store.count('closed.db'))
      expect(count).toBeGreaterThanOrEqual(before)
      expect(count % batchSize).toBe(0)
      expect(found).toBe(Math.min(count, 100))
      const size = () => page.evaluate(() => store.fileSize('closed.db'))
      const sizeBefore = await size()
      const ended = closing
        .evaluate((size) => store.fill('closed.db', size), batchSize)
        .catch(() => undefined)
      await expect.poll(size).toBeGreaterThan(sizeBefore)
      // The tab may be closed at any moment, and each one is closed at another.
      await closing.waitForTimeout(tab * 300)
      await closing.close()
      await ended
      before = count
    }
    expect(before).toBeGreaterThan(0)
  })

  test('a file that is no database is set aside, and a new one keeps what comes', async () => {
    await page.evaluate(() => store.writeFile('broken.db', 'no database '.repeat(500)))
    expect(await page.evaluate(() => store.leave('broken.db'))).toBe(1)
    expect(await page.evaluate(() => store.readFile('broken.db.damaged'))).toBe('no database '.repeat(500))
  })

  test('what was written last before the end of a session is there in the next', async () => {
    expect(await page.evaluate(() => store.leave('left.db'))).toBe(1)
  })

  test('on a full disk the store goes on, and the file gets everything once there is room', async () => {
    const devTools = await page.context().newCDPSession(page)
    const origin = new URL(page.url()).origin
    expect(await page.evaluate(() => store.stay('full.db', ['first']))).toBe(1)
    await devTools.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 1 })
    expect(await page.evaluate(() => store.stay('full.db', ['a', 'b', 'c']))).toBe(4)
    await devTools.send('Storage.overrideQuotaForOrigin', { origin })
    expect(await page.evaluate(() => store.leave('full.db', 'last'))).toBe(5)
  })

  test('received messages can be read at once, and reach the file without a further write', async () => {
    expect(await page.evaluate(() => store.receive('stream.db', 20))).toBe(20)
    // The file itself is looked at, since a second store on the page could take it from the first.
    const hasLast = async () => (await page.evaluate(() => store.readFile('stream.db'))).includes('m19')
    await expect.poll(hasLast).toBe(true)
  })

  test('a cleared store starts empty', async () => {
    expect(await page.evaluate(() => store.clear('cleared.db'))).toBe(0)
  })
})

test('signing in opens the user’s own file, anew where it was damaged, and brings the calls that the PBX keeps', async () => {
  const sandbox = await startSandbox()
  const program = await openProgram({ sandbox })
  const callsOf = (user: string) => {
    const [file] = globSync(`.config/*/${user}.db`, { cwd: program.home })
    const db = new DatabaseSync(join(program.home, file ?? 'missing.db'), { readOnly: true })
    const calls = db.prepare('SELECT id FROM call_history').all()
    db.close()
    return calls.length
  }
  try {
    await program.page.locator('#email-input').waitFor()
    const [profile = ''] = globSync('.config/*/logs', { cwd: program.home })
    writeFileSync(join(program.home, profile, `../${userIdOf('101')}.db`), 'no database '.repeat(500))
    // The notice goes by itself, on a slow machine before the sign-in is through. So it is waited for during the sign-in.
    const notice = program.page.getByText('saved on this device were damaged').waitFor()
    await Promise.all([notice, signIn(program.page, sandbox)])
    await vi.waitFor(() => expect(callsOf(userIdOf('101'))).toBeGreaterThan(10))
  } finally {
    await program.stop()
    await sandbox.close()
  }
})

test('the browser edition loads SQLite at the sign-in and no sooner', async () => {
  const sandbox = await startSandbox({ pages: join(import.meta.dirname, '../../dist/pages') })
  const browser = await openBrowser(sandbox)
  try {
    const page = await browser.context.newPage()
    const loaded: string[] = []
    page.on('request', (request) => loaded.push(request.url()))
    await page.goto('/')
    await page.locator('#email-input').waitFor()
    await page.waitForLoadState('networkidle')
    expect(loaded.filter((url) => /sqlite/i.test(url))).toEqual([])
    await signIn(page, sandbox)
    const readHeader = () =>
      page.evaluate(
        async (name) => {
          const root = await navigator.storage.getDirectory()
          return (await (await root.getFileHandle(name)).getFile()).slice(0, 15).text()
        },
        `${userIdOf('101')}.db`,
      )
    await vi.waitFor(async () => expect(await readHeader()).toBe('SQLite format 3'))
  } finally {
    await browser.close()
    await sandbox.close()
  }
})

test('the host dies 50 times in a synchronisation, and the next one always goes on from whole batches', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'killed-'))
  const batchSize = 100
  const messages = Array.from({ length: 1000 }, (_, id) => message(`m${id}`, { timestamp: at(id) }))
  const synchronise = async (store: DesktopSQLiteDatabaseService) => {
    await store.insertMessages(messages, batchSize)
    await store.updateMultipleAndSaveTimestamp([], at(1))
  }
  // The next hosts start while one works, which saves time.
  const hosts = [1, 2, 3].map(() => startDatabaseProcess(folder))
  const openStore = async () => {
    hosts.push(startDatabaseProcess(folder))
    const host = hosts.shift()!
    const store = new DesktopSQLiteDatabaseService('user.db', host)
    await store.initialize()
    // This check fails when the full-text index and the messages don't match.
    await host.write("INSERT INTO messages_fts (messages_fts, rank) VALUES ('integrity-check', 1)")
    return { host, store }
  }

  let interrupted = 0
  for (let death = 0; death < 50; death++) {
    const { host, store } = await openStore()
    const [row] = await host.query('SELECT count(*) AS stored FROM messages')
    const stored = Number(row?.stored)
    expect(stored % batchSize).toBe(0)
    if (stored === messages.length) await store.clear('s')
    const synchronised = synchronise(store).catch(() => interrupted++)
    await wait(Math.random() * 80)
    host.kill()
    await synchronised
  }
  expect(interrupted).toBeGreaterThan(25)

  const { host, store } = await openStore()
  await synchronise(store)
  expect(await store.get('s')).toHaveLength(messages.length)
  expect(await store.getTimestamp()).toBe(at(1))
  for (const last of [host, ...hosts]) last.kill()
  rmSync(folder, { recursive: true, maxRetries: 5 })
})
