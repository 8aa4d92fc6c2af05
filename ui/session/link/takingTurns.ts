// Lets work that reads and then writes the same state wait in line, so that it is done in the order in which it came.
// The line ends with its link.
import { logger } from '#ui/foundation/logger.ts'
import { shortBreak } from '#ui/foundation/nextTask.ts'
import { perLink } from '#ui/session/link/perLink.ts'
import type { IDatabaseService } from '#ui/storage/databaseService.ts'
import { DatabaseServiceFactory } from '#ui/storage/databaseServiceFactory.ts'

/**
 * Makes a line of turns. A turn resolves when its work is done, has failed, or was dropped because its session has
 * ended. Work must not wait for a later turn, nor for the server. It also gets the number of its turn.
 */
export function takingTurns(log: typeof logger.chat) {
  const line = perLink(() => ({ last: Promise.resolve(), begun: 0, waiting: 0 }))
  return (what: string, work: (db: IDatabaseService, turn: number) => unknown): Promise<void> => {
    const own = line()
    const isFree = own.waiting++ === 0
    own.last = own.last.then(async () => {
      // A line that has been held up must not catch up in one long task.
      if (!isFree) await shortBreak()
      try {
        if (own === line()) await work(DatabaseServiceFactory.get(), ++own.begun)
      } catch (error) {
        if (own === line()) log.error(`Failed to handle ${what}`, { error: String(error) })
      }
      own.waiting--
    })
    return own.last
  }
}
