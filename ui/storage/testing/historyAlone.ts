// For the benchmark of the first synchronisation: stores a made history from a page of the desktop program, and does
// nothing else.
import type { MessageRecord } from '#ui/chat/chat.wire.ts'
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { DesktopSQLiteDatabaseService } from '#ui/storage/desktopSQLiteDatabaseService.ts'

export interface History {
  /** Their ids are "group-1" and so on. */
  chats: number
  /** The messages of one chat; every chat gets them under ids of its own. */
  pattern: MessageRecord[]
}

/** The milliseconds that `addMultiple` takes. */
export async function storeHistory({ chats, pattern }: History): Promise<number> {
  if (!desktopAPI) throw new Error('This is no page of the desktop program')
  const messages = Array.from({ length: chats }, (_, at) => `group-${at + 1}`).flatMap((session_id) =>
    pattern.map((message, at) => ({ ...message, session_id, id: `${session_id}-${at + 1}` })),
  )
  const store = new DesktopSQLiteDatabaseService('alone.db', desktopAPI)
  await store.initialize()
  const started = performance.now()
  await store.addMultiple(messages)
  return performance.now() - started
}
