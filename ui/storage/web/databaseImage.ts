// A database in the page's memory, and the bytes of its file.
import type { Database, Sqlite3Static } from '@sqlite.org/sqlite-wasm'
import { nextTask } from '#ui/foundation/nextTask.ts'

/** What is copied in one task: a few milliseconds, most of them for memory that is touched for the first time. */
const BYTES_AT_ONCE = 512 * 1024

/** Also a new one lies in one piece of memory, so that `copyImage` can read it there. */
export function openImage({ oo1, capi, wasm }: Sqlite3Static, content = new Uint8Array()): Database {
  const db = new oo1.DB()
  const flags = capi.SQLITE_DESERIALIZE_FREEONCLOSE | capi.SQLITE_DESERIALIZE_RESIZEABLE
  const copy = wasm.allocFromTypedArray(content)
  db.checkRc(capi.sqlite3_deserialize(db, 'main', copy, content.length, content.length, flags))
  return db
}

function locate({ capi, wasm }: Sqlite3Static, db: Database): { start: number; size: number } {
  const stack = wasm.pstack.pointer
  try {
    const size = wasm.pstack.alloc(8)
    const start = capi.sqlite3_serialize(db, 'main', size, capi.SQLITE_SERIALIZE_NOCOPY)
    if (!start) throw new Error('The database has no image')
    return { start, size: Number(wasm.peek64(size)) }
  } finally {
    wasm.pstack.restore(stack)
  }
}

/** It takes several tasks, and nothing may be written until the last. */
export async function copyImage(sqlite3: Sqlite3Static, db: Database): Promise<Uint8Array<ArrayBuffer>> {
  const { start, size } = locate(sqlite3, db)
  const image = new Uint8Array(size)
  for (let at = 0; at < size; at += BYTES_AT_ONCE) {
    await nextTask()
    image.set(sqlite3.wasm.heap8u().subarray(start + at, start + Math.min(size, at + BYTES_AT_ONCE)), at)
  }
  // The statements that have waited go on from here.
  await nextTask()
  return image
}
