// Keeps a list of each user in the page storage, which takes it at once: the link or the page may end in the next moment.
import { listOf } from '#ui/chat/records/serverRecords.ts'
import { parseJson } from '#ui/foundation/checks.ts'
import { pageStorage } from '#ui/foundation/pageStorage.ts'
import { session } from '#ui/state/session/session.ts'

/** @param storedFor the beginning of the key, which the user's id follows */
export function keptList<Entry>(storedFor: string, isSound: (value: unknown) => value is Entry) {
  const storageKey = () => storedFor + session.currentUserId
  return {
    read: (): Entry[] => listOf(parseJson(pageStorage.getItem(storageKey())), isSound),
    write: (list: readonly Entry[]): void => {
      if (list.length > 0) pageStorage.setItem(storageKey(), JSON.stringify(list))
      else pageStorage.removeItem(storageKey())
    },
  }
}
