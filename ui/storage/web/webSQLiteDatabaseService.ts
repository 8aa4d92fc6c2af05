// The local message store of the browser edition: SQLite runs in the page on a copy of the user's file in memory, and
// within a second what has changed there follows in the file.
import sqlite3InitModule, {
  type Database,
  type PreparedStatement,
  type Sqlite3Static,
} from '@sqlite.org/sqlite-wasm'
import type { BatchStatement, SqlRow, SqlValue } from '#host/types/data.ts'
import { logger } from '#ui/foundation/logger.ts'
import { fileTrouble, noteTrouble } from '#ui/storage/damage.ts'
import type { Backend } from '#ui/storage/databaseServiceFactory.ts'
import { ClosedError } from '#ui/storage/tables/connection.ts'
import { SmsTables } from '#ui/storage/tables/sms.ts'
import { DatabaseFile, hasFileSystem } from '#ui/storage/web/databaseFile.ts'
import { DatabaseImage } from '#ui/storage/web/databaseImage.ts'
import { TAKEN_OVER } from '#ui/storage/web/fileMessages.ts'

/** How long a change gathers others before the file is written, in milliseconds. */
const GATHERING_TIME = 500
/** How long it does so while the file can't be written, and where another tab of the user writes it. */
const RETRY_TIME = 60_000

let loading: Promise<Sqlite3Static> | undefined

/** Loads SQLite once for the page, and again only after a failure. */
function loadSqlite(): Promise<Sqlite3Static> {
  loading ??= sqlite3InitModule().catch((error: unknown) => {
    loading = undefined
    throw error
  })
  return loading
}

export class WebSQLiteDatabaseService extends SmsTables implements Backend {
  /** Statements run on the page's own thread, so batches are small enough not to be felt. */
  protected readonly bulkLoad = { engine: 'sqlite-wasm', batchSize: 100, pauseMs: 0 }
  readonly #file: DatabaseFile
  #image: DatabaseImage | undefined
  /** Whether changes go to the file: the schema is set up, and the browser has a place for files. */
  #isKept = false
  #released = false
  /** Whether the file refused the last export. Until it takes one, the store goes on in the page's memory. */
  #isFileStuck = false
  /** Settles with the export that was asked for last. */
  #lastExport = Promise.resolve()
  /** The export that hasn't begun: everything written until then will be in it. */
  #waitingExport: Promise<void> | undefined
  /** The mark of the file as this page has read or written it; 0 where the next export has to be whole. */
  #basis = 0
  /** How many rows had been changed when the last export began. */
  #exportedChanges = 0
  #gathering: ReturnType<typeof setTimeout> | undefined
  /** Set while an export reads the database. Statements wait for it, in their order. */
  #copying: Promise<unknown> | undefined

  constructor(dbName: string) {
    super(dbName)
    this.#file = new DatabaseFile(dbName)
  }

  async initialize(): Promise<void> {
    const sqlite3 = await loadSqlite()
    try {
      // A private window may have no files: its store lasts as long as the page.
      const hasFiles = await hasFileSystem()
      if (!hasFiles)
        logger.database.error('Error handling DB', { error: 'OPFS not supported in this browser' })
      const stored = hasFiles ? await this.#file.read() : undefined
      const message = stored ? 'Loaded existing DB from OPFS' : 'DB not found in OPFS, creating new one'
      logger.database.debug(message, { bytes: stored?.length ?? 0 })
      this.#image = new DatabaseImage(sqlite3, stored)
      const migrated = await this.setupSchema()
      this.#basis = Number(this.#image.db.selectValue('PRAGMA application_id'))
      this.#isKept = hasFiles
      // Nobody waits for this export: a file that can't be written now is written with the next change.
      if (!stored || migrated) void this.#save()
    } catch (error) {
      logger.database.error('Error handling DB', { error: String(error) })
      this.#close()
      throw error
    }
  }

  async setAside(): Promise<void> {
    this.#isKept = false
    await this.#lastExport
    this.#close()
    await this.#file.setAside()
  }

  /** Resolves when everything that was written is in the file. */
  async release(): Promise<void> {
    this.#released = true
    clearTimeout(this.#gathering)
    await this.#copying
    // A change that has only just run hasn't asked for its export yet.
    if (this.#image?.db.changes(true) !== this.#exportedChanges) void this.#save()
    await this.#lastExport
    this.#close()
  }

  async clearDatabase(): Promise<void> {
    await this.release()
    await this.attempt('Error sending data to web worker', undefined, () => this.#file.delete())
  }

  protected read(sql: string, params: SqlValue[] = []): Promise<SqlRow[]> {
    return this.#run((db) => db.selectObjects(sql, params.length > 0 ? params : undefined) as SqlRow[])
  }

  protected async write(sql: string, params?: SqlValue[]): Promise<void> {
    await this.read(sql, params)
    this.#saveSoon()
  }

  protected async writeBatch(statements: BatchStatement[]): Promise<void> {
    await this.#run((db) => {
      const prepared = new Map<string, PreparedStatement>()
      try {
        db.transaction(() => {
          for (const { sql, params = [] } of statements) {
            const statement = prepared.get(sql) ?? db.prepare(sql)
            prepared.set(sql, statement)
            if (params.length > 0) statement.bind(params)
            statement.stepReset()
          }
        })
      } finally {
        for (const statement of prepared.values()) statement.finalize()
      }
    })
    this.#saveSoon()
  }

  /** Each export waits for the disk several times, so a stream of messages and receipts can't have one each. */
  #saveSoon(): void {
    const delay = this.#isFileStuck ? RETRY_TIME : GATHERING_TIME
    if (!this.#released) this.#gathering ??= setTimeout(() => void this.#save(), delay)
  }

  /**
   * Writes the file, and resolves also when that fails. The file then stays as it was, with the marks up to which it is
   * synchronised, so the next session is told again what it lacks.
   */
  #save(): Promise<void> {
    clearTimeout(this.#gathering)
    this.#gathering = undefined
    if (!this.#isKept) return Promise.resolve()
    this.#waitingExport ??= this.#lastExport = this.#lastExport.then(async () => {
      this.#waitingExport = undefined
      try {
        await this.export()
        this.#isFileStuck = false
      } catch (error) {
        logger.database.warn('Error writing the database file', { error: String(error) })
        this.#isFileStuck = true
        this.#exportedChanges = -1
        this.#saveSoon()
        if (!String(error).includes(TAKEN_OVER)) fileTrouble.emit('full')
      }
    })
    return this.#waitingExport
  }

  /** Gives the file what has changed, or everything where it isn't known to have the rest. */
  protected async export(): Promise<void> {
    const image = this.#image
    if (!image) return
    this.#exportedChanges = image.db.changes(true)
    const basis = this.#basis
    this.#basis = 0
    const [mark = 0] = crypto.getRandomValues(new Int32Array(1))
    image.db.exec(`PRAGMA application_id = ${mark}`)
    if (basis) await this.#file.change(await this.#holdingStatements(image.copyChanges()), basis)
    else await this.#file.write(await this.#holdingStatements(image.copyWhole()))
    this.#basis = mark
  }

  #holdingStatements<Copy>(copy: Promise<Copy>): Promise<Copy> {
    const end = () => (this.#copying = undefined)
    this.#copying = copy.then(end, end)
    return copy
  }

  #close(): void {
    this.#image?.close()
    this.#image = undefined
  }

  async #run<Result>(work: (db: Database) => Result): Promise<Result> {
    const image = this.#image
    if (!image || this.#released) throw new ClosedError()
    while (this.#copying) await this.#copying
    try {
      return work(image.db)
    } catch (error) {
      return noteTrouble(this.dbName, error)
    }
  }
}
