// Lets one process at a time do something: a later one waits until it is done, or until that process is gone.
import { mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { setTimeout as wait } from 'node:timers/promises'

const LOOK_EVERY_MS = 50
/** What SQLite answers where another process has the lock. */
const BUSY = 5

function take(lock: DatabaseSync): boolean {
  try {
    lock.exec('BEGIN EXCLUSIVE')
    return true
  } catch (error) {
    if ((error as { errcode?: number }).errcode === BUSY) return false
    throw error
  }
}

/**
 * @param file an empty database that serves as the lock: the system frees it however the process ends
 * @param onWait called once, if another process has to be waited for
 */
export async function alone<Result>(
  file: string,
  act: () => Promise<Result>,
  onWait?: () => void,
): Promise<Result> {
  mkdirSync(dirname(file), { recursive: true })
  const lock = new DatabaseSync(file)
  try {
    if (!take(lock)) {
      onWait?.()
      do await wait(LOOK_EVERY_MS)
      while (!take(lock))
    }
    return await act()
  } finally {
    lock.close()
  }
}
