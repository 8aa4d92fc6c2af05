// Opens the signed-in user's message store, and gives it to everybody who needs it: a page has one at a time.
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { logger } from '#ui/foundation/logger.ts'
import { forgetDamage, isDamage, wasDamageNoted } from '#ui/storage/damage.ts'
import type { IDatabaseService } from '#ui/storage/databaseService.ts'
import { touchLastMessages } from '#ui/storage/tables/lastMessages.ts'

export interface Backend extends IDatabaseService {
  /**
   * Opens the file and brings its schema up to date.
   * @param connecting set where the host has been asked for the file already
   */
  initialize(connecting?: Promise<void>): Promise<void>
  /** Gives the file another name, so that `initialize` starts a new one. */
  setAside(): Promise<void>
  /** From now on only `clearDatabase` does anything. Resolves when all that was written is in the file. */
  release(): Promise<void>
}

/** One file from its opening until it is let go. */
class Holding {
  readonly name: string
  readonly ready: Promise<Backend>
  /** The store, which is set before it is ready, so that it can be released on the way. */
  backend: Backend | undefined
  isReady = false
  #isLetGo = false

  constructor(name: string, connecting?: Promise<void>) {
    this.name = name
    this.ready = this.#open(connecting)
  }

  letGo(): void {
    this.#isLetGo = true
    if (this.backend) closing = this.backend.release()
  }

  async #open(connecting?: Promise<void>): Promise<Backend> {
    try {
      // The store's code loads while the last file is being closed.
      const [backend] = await Promise.all([build(this.name), closing])
      this.backend = backend
      if (this.#isLetGo) throw new Error('The session ended while its database was being opened')
      await openOrReplace(backend, connecting)
      this.isReady = true
      return backend
    } catch (error) {
      logger.database.error('Error creating Database service', { error: String(error) })
      if (held === this) DatabaseServiceFactory.disconnect()
      if (ahead === this) ahead = undefined
      throw error
    }
  }
}

let held: Holding | undefined
/** The file that is opened for the sign-in under way. Nobody gets it from here before that has succeeded. */
let ahead: Holding | undefined
/** Settles when the last file has everything that was written to it. */
let closing = Promise.resolve()
/** Resolves when the next file is being opened. */
let next = Promise.withResolvers<undefined>()
/** The damaged file that was replaced last, until its user is told. */
let untoldReplacement: string | undefined

export const DatabaseServiceFactory = {
  /** Opens the file that `create` will most likely be asked for, while the server is still being asked for the user. */
  openAhead(dbName: string): Promise<IDatabaseService> {
    ahead ??= new Holding(dbName, connectAhead(dbName))
    return ahead.ready
  },

  /**
   * Opens the file of that name, unless one is open already: then that one is given. Without a name this waits for the
   * file that the sign-in opens.
   */
  async create(dbName?: string): Promise<IDatabaseService> {
    if (held) return held.ready
    if (dbName === undefined) {
      await next.promise
      return DatabaseServiceFactory.create()
    }
    if (ahead?.name !== dbName) ahead?.letGo()
    held = ahead?.name === dbName ? ahead : new Holding(dbName)
    ahead = undefined
    next.resolve(undefined)
    next = Promise.withResolvers()
    return held.ready
  },

  /**
   * The store that the sign-in opens. Nothing where the session ends first, or where the file can't be opened, which
   * others report.
   */
  whenOpen(): Promise<IDatabaseService | undefined> {
    return DatabaseServiceFactory.create().catch(() => undefined)
  },

  get(): IDatabaseService {
    if (!held?.backend || !held.isReady) throw new Error('Database not initialzied')
    return held.backend
  },

  disconnect(): void {
    held?.letGo()
    held = undefined
  },

  /** True once after a damaged file was replaced, for whoever tells the user. */
  takeReplacement(): boolean {
    if (!held || held.name !== untoldReplacement) return false
    untoldReplacement = undefined
    return true
  },

  /** The name of the file that is open or being opened. */
  get dbName(): string | undefined {
    return held?.name
  },
}

/** A damaged file is kept for whoever can mend it. The new one has no marks, so the synchronisation fills it. */
async function openOrReplace(backend: Backend, connecting?: Promise<void>): Promise<void> {
  try {
    if (!wasDamageNoted(backend.dbName)) await backend.initialize(connecting)
    // The set-up goes on past some failures, so damage may have been noted without an error here.
    if (!wasDamageNoted(backend.dbName)) return
  } catch (error) {
    if (!isDamage(error)) throw error
  }
  logger.database.error('The database file is damaged and is set aside')
  await backend.setAside()
  forgetDamage(backend.dbName)
  await backend.initialize()
  untoldReplacement = backend.dbName
}

/** The host opens the file and reads from the disk while the page still loads the code that asks for it. */
function connectAhead(dbName: string): Promise<void> | undefined {
  const connecting = desktopAPI?.connectDatabase(dbName)
  // A failure is told by whoever needs what is in the file.
  for (const work of [connecting, desktopAPI?.query(touchLastMessages)]) work?.catch(() => undefined)
  return connecting
}

/**
 * Makes the store of this edition. Each edition has its own way to SQLite, which the page's first load does without.
 */
async function build(dbName: string): Promise<Backend> {
  if (desktopAPI) {
    const { DesktopSQLiteDatabaseService } = await import('#ui/storage/desktopSQLiteDatabaseService.ts')
    return new DesktopSQLiteDatabaseService(dbName, desktopAPI)
  }
  const { WebSQLiteDatabaseService } = await import('#ui/storage/web/webSQLiteDatabaseService.ts')
  return new WebSQLiteDatabaseService(dbName)
}
