// A database in the page's memory, and the bytes of its file.
import type { Database, Sqlite3Static, WasmPointer } from '@sqlite.org/sqlite-wasm'
import { nextTask } from '#ui/foundation/nextTask.ts'
import { chunks } from '#ui/storage/tables/connection.ts'
import { BLOCK_BYTES, type FileChanges } from '#ui/storage/web/fileChanges.ts'

/** What is copied in one task: a few milliseconds, most of them for memory that is touched for the first time. */
const BYTES_AT_ONCE = 512 * 1024

export class DatabaseImage {
  readonly db: Database
  readonly #sqlite3: Sqlite3Static
  /** Where the blocks begin that were written since the last copy. */
  readonly #written = new Set<number>()
  readonly #forget: () => void

  /** Puts the file's content into one piece of memory, also where it is new, so that it can be copied from there. */
  constructor(sqlite3: Sqlite3Static, content = new Uint8Array()) {
    const { oo1, capi, wasm } = sqlite3
    this.#sqlite3 = sqlite3
    this.db = new oo1.DB()
    const flags = capi.SQLITE_DESERIALIZE_FREEONCLOSE | capi.SQLITE_DESERIALIZE_RESIZEABLE
    const copy = wasm.allocFromTypedArray(content)
    this.db.checkRc(capi.sqlite3_deserialize(this.db, 'main', copy, content.length, content.length, flags))
    this.#forget = hearWrites(sqlite3, this.db, (at, length) => {
      for (let block = at; block < at + length; block += BLOCK_BYTES) this.#written.add(block)
    })
  }

  /** Copies the whole file. That may take several tasks, and nothing may be written to the database until the last. */
  async copyWhole(): Promise<Uint8Array<ArrayBuffer>> {
    this.#written.clear()
    const { start, size } = this.#locate()
    const image = new Uint8Array(size)
    for (let at = 0; at < size; at += BYTES_AT_ONCE) {
      await nextTask()
      image.set(this.#memory().subarray(start + at, start + Math.min(size, at + BYTES_AT_ONCE)), at)
    }
    return image
  }

  /** Copies what was written since the last copy, by the same rule. The changes share one piece of memory. */
  async copyChanges(): Promise<FileChanges> {
    const { start, size } = this.#locate()
    const places = [...this.#written].filter((at) => at < size)
    this.#written.clear()
    const copy = new Uint8Array(places.length * BLOCK_BYTES)
    const changes = places.map((at, index) => ({
      at,
      bytes: copy.subarray(index * BLOCK_BYTES, (index + 1) * BLOCK_BYTES),
    }))
    for (const [index, some] of chunks(changes, BYTES_AT_ONCE / BLOCK_BYTES).entries()) {
      if (index > 0) await nextTask()
      for (const { at, bytes } of some)
        bytes.set(this.#memory().subarray(start + at, start + at + BLOCK_BYTES))
    }
    return { size, changes }
  }

  /** SQLite's memory, which is looked up anew for each task: it moves when it grows. */
  #memory(): Uint8Array {
    return this.#sqlite3.wasm.heap8u()
  }

  close(): void {
    this.#forget()
    this.db.close()
  }

  #locate(): { start: number; size: number } {
    const { capi, wasm } = this.#sqlite3
    const stack = wasm.pstack.pointer
    try {
      const size = wasm.pstack.alloc(8)
      const start = capi.sqlite3_serialize(this.db, 'main', size, capi.SQLITE_SERIALIZE_NOCOPY)
      if (!start) throw new Error('The database has no image')
      return { start, size: Number(wasm.peek64(size)) }
    } finally {
      wasm.pstack.restore(stack)
    }
  }
}

type Hear = (at: number, length: number) => void
type Write = (file: WasmPointer, content: WasmPointer, length: number, at: bigint) => number

/**
 * Who hears of the writes to a database, by the pointer to its file. All databases in memory share SQLite's functions.
 */
const hearers = new Map<WasmPointer, Hear>()
let heard: Sqlite3Static | undefined

/** Tells of each write, which always is of a whole page. Gives the way to end it. */
function hearWrites(sqlite3: Sqlite3Static, db: Database, hear: Hear): () => void {
  const { capi, wasm } = sqlite3
  const stack = wasm.pstack.pointer
  const found = wasm.pstack.allocPtr()
  db.checkRc(capi.sqlite3_file_control(db, 'main', capi.SQLITE_FCNTL_FILE_POINTER, found))
  const file = new capi.sqlite3_file(wasm.peekPtr(found))
  wasm.pstack.restore(stack)
  hearers.set(file.pointer, hear)
  const forget = () => void hearers.delete(file.pointer)
  if (heard === sqlite3) return forget
  heard = sqlite3
  const functions = new capi.sqlite3_io_methods(file.$pMethods) as unknown as { $xWrite: WasmPointer }
  const write = wasm.functionEntry(functions.$xWrite) as Write
  const tell: Write = (to, content, length, at) => {
    hearers.get(to)?.(Number(at), length)
    return write(to, content, length, at)
  }
  functions.$xWrite = wasm.installFunction('i(ppij)', tell)
  return forget
}
