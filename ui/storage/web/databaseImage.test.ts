// The blocks that are said to have changed make the earlier file the later one.
import sqlite3InitModule from '@sqlite.org/sqlite-wasm'
import { expect, test } from 'vitest'
import { DatabaseImage } from '#ui/storage/web/databaseImage.ts'
import { withChanges } from '#ui/storage/web/fileChanges.ts'

const insert = (count: number) =>
  `WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ${count})
    INSERT INTO notes SELECT hex(randomblob(i % 900)) FROM n;`

const steps = [
  insert(400),
  'DELETE FROM notes WHERE rowid % 7 = 0',
  `BEGIN; ${insert(400)} ROLLBACK; UPDATE notes SET text = 1 WHERE rowid = 9`,
  'DELETE FROM notes WHERE rowid > 100; VACUUM',
  insert(90),
]

test('the changes of a database that grows, shrinks, takes back and is opened again', async () => {
  const sqlite3 = await sqlite3InitModule()
  let image = new DatabaseImage(sqlite3)
  image.db.exec('CREATE TABLE notes (text); CREATE INDEX by_text ON notes (text)')
  let file = await image.copyWhole()
  for (const step of [...steps, ...steps]) {
    image.db.exec(step)
    file = withChanges(file, await image.copyChanges())
    expect(Buffer.compare(file, await image.copyWhole())).toBe(0)
    image.close()
    image = new DatabaseImage(sqlite3, file)
  }
})
