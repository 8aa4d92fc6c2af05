// A list that each user has in the page storage. That takes it at once, and the link or the page may end in the next moment.
import { listOf } from '#ui/chat/records/serverRecords.ts'
import { parseJson } from '#ui/foundation/checks.ts'
import { logger } from '#ui/foundation/logger.ts'
import { session } from '#ui/state/session/session.ts'

const storage = localStorage

/** @param storedFor the user's id follows */
export function keptList<Entry>(storedFor: string, isSound: (value: unknown) => value is Entry) {
  const storageKey = () => storedFor + session.currentUserId
  return {
    read: (): Entry[] => listOf(parseJson(storage.getItem(storageKey())), isSound),
    write: (list: readonly Entry[]): void => {
      try {
        if (list.length > 0) storage.setItem(storageKey(), JSON.stringify(list))
        else storage.removeItem(storageKey())
      } catch (error) {
        logger.chat.warn('The page storage takes no more', { error: String(error) })
      }
    },
  }
}
