// Tells a damaged database file from other trouble, and remembers one that was met in the middle of a session.

/** SQLite's words for SQLITE_NOTADB and SQLITE_CORRUPT: over the bridge an error keeps nothing else. */
const DAMAGE = /file is not a database|database disk image is malformed|malformed database schema/

const noteKey = (dbName: string) => `damaged-database-${dbName}`

export const isDamage = (error: unknown): boolean => DAMAGE.test(String(error))

/** Passes the failure on. Where it tells of damage, the next opening replaces the file. */
export function noteDamage(dbName: string, error: unknown): never {
  if (isDamage(error)) localStorage.setItem(noteKey(dbName), 'true')
  throw error
}

export const wasDamageNoted = (dbName: string): boolean => localStorage.getItem(noteKey(dbName)) !== null
export const forgetDamage = (dbName: string): void => localStorage.removeItem(noteKey(dbName))
