// Tells a damaged database file and a full disk from other trouble. Damage that was met in the middle of a session is
// remembered.
import { Emitter } from '#ui/foundation/emitter.ts'

/** SQLite's words for SQLITE_NOTADB and SQLITE_CORRUPT: over the bridge an error keeps nothing else. */
const DAMAGE = /file is not a database|database disk image is malformed|malformed database schema/
const FULL_DISK = /database or disk is full/

/** Tells a session of trouble with its file, again at every statement that meets it. */
export const fileTrouble = new Emitter<{ damaged: []; full: [] }>()

const noteKey = (dbName: string) => `damaged-database-${dbName}`

export const isDamage = (error: unknown): boolean => DAMAGE.test(String(error))
export const isDiskFull = (error: unknown): boolean => FULL_DISK.test(String(error))

/** Passes the failure on. Where it tells of damage, the next opening replaces the file. */
export function noteTrouble(dbName: string, error: unknown): never {
  if (isDamage(error)) {
    localStorage.setItem(noteKey(dbName), 'true')
    fileTrouble.emit('damaged')
  } else if (isDiskFull(error)) fileTrouble.emit('full')
  throw error
}

export const wasDamageNoted = (dbName: string): boolean => localStorage.getItem(noteKey(dbName)) !== null
export const forgetDamage = (dbName: string): void => localStorage.removeItem(noteKey(dbName))
