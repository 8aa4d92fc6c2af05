// Storing messages through the host's statement executor, against a script that does the same with SQLite itself.
import assert from 'node:assert/strict'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { DatabaseService } from '#host/services/database/databaseService.ts'
import { indexesOn } from '#ui/storage/schema/indexes.ts'
import { chatTables, ftsTriggers } from '#ui/storage/schema/schema.ts'
import { ratio, type Figure } from '#bench/figure.ts'

const MESSAGES = 100_000
const BATCH = 500

const schema = [...chatTables, ...ftsTriggers.map(({ sql }) => sql), ...indexesOn]
const insert = `INSERT INTO messages VALUES (?, ?, ?, ?, 'text', 'seen', ?, ?, ?, '0', ?, ?, ?, '', '', '')`
const rows = Array.from({ length: MESSAGES }, (_, index) => {
  const text = `message ${index} of the ${index % 97}th harbour, seen from mountain ${index % 1009}`
  return [`m-${index}`, `s-${index % 200}`, text, String(10n ** 18n + BigInt(index)), 'anna', 0, 0, 0, 0, 0]
})
const batches = Array.from({ length: MESSAGES / BATCH }, (_, batch) =>
  rows.slice(batch * BATCH, (batch + 1) * BATCH),
)

/** Milliseconds that storing all messages in a new file takes. */
function measureIn(store: (folder: string) => (batch: typeof rows) => void): () => Promise<number> {
  return () => {
    const folder = mkdtempSync(join(tmpdir(), 'executor-'))
    try {
      const storeBatch = store(folder)
      const started = performance.now()
      for (const batch of batches) storeBatch(batch)
      const took = performance.now() - started
      const db = new DatabaseSync(join(folder, 'user.db'))
      assert.equal(db.prepare('SELECT count(*) AS stored FROM messages').get()?.stored, MESSAGES)
      db.close()
      return Promise.resolve(took)
    } finally {
      rmSync(folder, { recursive: true })
    }
  }
}

const withExecutor = measureIn((folder) => {
  const service = new DatabaseService(folder)
  service.init('user.db')
  service.runBatch(schema.map((sql) => ({ sql })))
  return (batch) => service.runBatch(batch.map((params) => ({ sql: insert, params })))
})

const withScript = measureIn((folder) => {
  const db = new DatabaseSync(join(folder, 'user.db'))
  db.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL; PRAGMA cache_size = -65536')
  for (const statement of schema) db.exec(statement)
  const statement = db.prepare(insert)
  return (batch) => {
    db.exec('BEGIN')
    for (const params of batch) statement.run(...params)
    db.exec('COMMIT')
  }
})

export default async function measure(): Promise<Figure[]> {
  const { debug } = console
  console.debug = () => undefined
  try {
    const value = await ratio(5, withExecutor, withScript)
    return [{ name: '100,000 messages stored in batches of 500', value, atMost: 1.2 }]
  } finally {
    console.debug = debug
  }
}
