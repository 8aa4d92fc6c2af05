// What a user waits for on three years of messages, against the same SQL run on the same file without the program.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DatabaseSync, type SQLInputValue } from 'node:sqlite'
import { runnerImport } from 'vite'
import type { BatchStatement } from '#host/types/data.ts'
import { databaseHost, type DatabaseMembers } from '#e2e/storage/databaseHost.ts'
import { makeStore, words } from '#e2e/storage/madeStore.ts'
import type * as Desktop from '#ui/storage/desktopSQLiteDatabaseService.ts'
import { median, type Figure } from '#bench/figure.ts'

/** The first rounds only warm up the code on both sides. */
const WARM_UP = 15
const ROUNDS = 30
const ROUND_MS = 50
const PAGE = 20

interface Task {
  name: string
  /** Milliseconds. */
  atMost?: number
  run: () => Promise<unknown>
}

export default async function measure(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'store-bench-'))
  const { debug } = console
  console.debug = () => undefined
  try {
    const file = join(folder, 'user.db')
    const longest = makeStore(file).conversation(0)
    const { host, ran } = recorded(databaseHost(folder))
    const open = await storeOpener(host)
    const store = await open()
    const messages = await store.get(longest)
    const old = messages[Math.floor((messages.length * 2) / 3)]?.id ?? ''
    const jump = () => [
      store.getBefore(longest, PAGE, old),
      store.getById(old),
      store.getAfter(longest, PAGE, old),
    ]

    const opening = {
      name: 'open the store and list all conversations',
      run: async () => (await open()).getAllSessions(),
    }
    const tasks: Task[] = [
      { name: 'the newest page of a conversation', atMost: 10, run: () => store.get(longest, PAGE) },
      { name: 'a jump to a message from two years ago', run: () => Promise.all(jump()) },
      { name: 'a search for a rare word', atMost: 100, run: () => store.searchForMessage([words.rare]) },
      { name: 'a search for a common word', atMost: 100, run: () => store.searchForMessage([words.common]) },
      {
        name: 'a search for a phrase',
        atMost: 100,
        run: () => store.searchForMessage([`"${words.phrase}"`]),
      },
    ]
    const bare = openBare(file)
    const figures = await compare(opening, ran, (statements) => runBare(openBare(file), statements))
    for (const task of tasks)
      figures.push(...(await compare(task, ran, (statements) => runBare(bare, statements))))
    bare.close()
    return figures
  } finally {
    console.debug = debug
    rmSync(folder, { recursive: true })
  }
}

/** The page's code is made for Vite, which can run it here, too. */
async function storeOpener(host: DatabaseMembers) {
  const path = join(import.meta.dirname, '../ui/storage/desktopSQLiteDatabaseService.ts')
  const { module } = await runnerImport<typeof Desktop>(path, { mode: 'production' })
  return async () => {
    const store = new module.DesktopSQLiteDatabaseService('user.db', host)
    await store.initialize()
    return store
  }
}

/** Writes down the statements that reach the host. */
function recorded(host: DatabaseMembers): { host: DatabaseMembers; ran: BatchStatement[] } {
  const ran: BatchStatement[] = []
  const note = (sql: string, params: BatchStatement['params'] = []) => void ran.push({ sql, params })
  return {
    ran,
    host: {
      ...host,
      query: (sql, params) => (note(sql, params), host.query(sql, params)),
      write: (sql, params) => (note(sql, params), host.write(sql, params)),
      writeBatch: (statements = []) => (void ran.push(...statements), host.writeBatch(statements)),
    },
  }
}

async function compare(
  { name, atMost, run }: Task,
  ran: BatchStatement[],
  runBare: (statements: BatchStatement[]) => void,
): Promise<Figure[]> {
  ran.length = 0
  const first = await time(run)
  const statements = [...ran]
  const repeats = Math.ceil(ROUND_MS / first)
  const program: number[] = []
  const bare: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    program.push(await time(run, repeats))
    bare.push(await time(() => runBare(statements), repeats))
  }
  const [took, compared] = [program, bare].map((times) => median(times.slice(WARM_UP))) as [number, number]
  return [
    { name, value: took / compared, atMost: 1.5 },
    { name, value: took, unit: 'ms', ...(atMost && { atMost }) },
  ]
}

/** Milliseconds for one run: what takes next to nothing is run several times. */
async function time(run: () => unknown, repeats = 1): Promise<number> {
  const started = performance.now()
  for (let repeat = 0; repeat < repeats; repeat++) await run()
  return (performance.now() - started) / repeats
}

function openBare(file: string): DatabaseSync {
  const db = new DatabaseSync(file)
  db.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL; PRAGMA cache_size = -65536')
  return db
}

function runBare(db: DatabaseSync, statements: BatchStatement[]): void {
  for (const { sql, params = [] } of statements) db.prepare(sql).all(...(params as SQLInputValue[]))
}
