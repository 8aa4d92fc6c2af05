// The synchronisation's file brings what is new. What happened to older messages meanwhile is asked for after it.
import { ChatActions, ThreadActions } from '#ui/chat/chat.wire.ts'
import { fetchSession, request } from '#ui/chat/engine/senders.ts'
import { repeatLostChanges } from '#ui/chat/engine/sync/repeating.ts'
import type { IDatabaseService } from '#ui/storage/databaseService.ts'

/**
 * The setting with the time since which changes to older messages are missing. It is stored until they are applied: the
 * link may end after the pass has moved its own timestamp on.
 */
const OWED_SINCE = 'chat-changes-owed-since'

export async function rememberOwedChanges(db: IDatabaseService, since: bigint): Promise<void> {
  if (!(await db.getSettingValue(OWED_SINCE))) await db.setSettingValue(OWED_SINCE, String(since))
}

export const forgetOwedChanges = (db: IDatabaseService): Promise<void> => db.deleteSettingValue(OWED_SINCE)

export async function askForOwedChanges(db: IDatabaseService): Promise<void> {
  const since = await db.getSettingValue(OWED_SINCE)
  if (!since) return repeatLostChanges(db)
  request(ThreadActions.FETCH_MODIFIED, { modified_since: BigInt(since) })
  request(ChatActions.MODIFIED_MESSAGES, { modified_since: BigInt(since) })
  // A session's row only names its pinned message, which may be older than all that are stored.
  for (const id of await db.getSessionsWithUnstoredPin()) fetchSession(id)
}
