// Lets one instance of the program run per user-data folder; a second start leaves its command line there and ends.
import { mkdirSync, readFileSync, renameSync, rmSync, watch, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'

export interface Start {
  argv: string[]
  workingDirectory: string
  additionalData: unknown
}

/** What SQLite says about a database that another process has locked. */
const busy = 5

/** Databases are kept here, or their locks would go with the garbage. */
const held: DatabaseSync[] = []

/** Gives true to the first instance, which hears of later starts from then on. */
export function lockInstance(userData: string, start: Start, onLaterStart: (start: Start) => void): boolean {
  const starts = join(userData, 'later-starts')
  mkdirSync(starts, { recursive: true })
  // A database's lock ends with its process, however that ends.
  const attempt = new DatabaseSync(join(userData, 'instance.lock'))
  try {
    attempt.exec('BEGIN EXCLUSIVE')
  } catch (error) {
    attempt.close()
    if ((error as { errcode?: number }).errcode !== busy) throw error
    const file = join(starts, String(process.pid))
    writeFileSync(`${file}.part`, JSON.stringify(start))
    renameSync(`${file}.part`, `${file}.json`)
    return false
  }
  held.push(attempt)
  rmSync(starts, { recursive: true })
  mkdirSync(starts)
  watch(starts, (_, name) => {
    if (!name?.endsWith('.json')) return
    const file = join(starts, name)
    let text: string
    try {
      text = readFileSync(file, 'utf8')
    } catch {
      return // The removal below is reported as well.
    }
    rmSync(file, { force: true })
    onLaterStart(JSON.parse(text) as Start)
  }).unref()
  return true
}
