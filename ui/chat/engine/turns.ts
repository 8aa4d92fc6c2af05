// Everything that reads and then writes the chat's state takes its turn here, in the order in which it came: a deletion
// must not overtake its message, and two reactions must not both start from the same count.
import { database } from '#ui/chat/engine/chatDatabase.ts'
import { logger } from '#ui/foundation/logger.ts'
import { shortBreak } from '#ui/foundation/nextTask.ts'
import { currentLink } from '#ui/session/link/link.ts'
import type { IDatabaseService } from '#ui/storage/databaseService.ts'

/** State that belongs to one link: the next link finds it as `make` gives it. */
export function perLink<State>(make: () => State): () => State {
  let held: { link: object | null; state: State } | undefined
  return () => {
    if (held?.link !== currentLink()) held = { link: currentLink(), state: make() }
    return held.state
  }
}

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
        if (own === line()) await work(database(), ++own.begun)
      } catch (error) {
        if (own === line()) log.error(`Failed to handle ${what}`, { error: String(error) })
      }
      own.waiting--
    })
    return own.last
  }
}

export const inTurn = takingTurns(logger.chat)
