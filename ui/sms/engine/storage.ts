// The SMS engine's access to the local store. Replies and events read, change and write the same rows, so all such work
// is done one after the other (`inTurn`).
import { logger } from '#ui/foundation/logger.ts'
import { currentLink } from '#ui/session/link/link.ts'
import { takingTurns } from '#ui/session/link/takingTurns.ts'
import { readMessage, type SMSConversation, type SMSMessage } from '#ui/sms/records/sms.ts'
import { commit, store } from '#ui/state/store.ts'
import { SmsMessageSQLiteService, SmsSessionSQLiteService } from '#ui/storage/facades.ts'

export const inTurn = takingTurns(logger.cvproxy)

/** Makes an operation fail when its session ends under it, so that the work around it can't touch the next user's state. */
function withinSession<Service extends Record<string, (...values: never[]) => Promise<unknown>>>(
  service: Service,
) {
  const guarded = Object.entries(service).map(([name, operation]) => [
    name,
    async (...values: never[]) => {
      const link = currentLink()
      const result = await operation(...values)
      if (link !== currentLink()) throw new Error('The session has ended')
      return result
    },
  ])
  return Object.fromEntries(guarded) as Service
}

export const storedMessages = withinSession(SmsMessageSQLiteService)
export const storedSessions = withinSession(SmsSessionSQLiteService)

export async function findMessage(uid: string): Promise<SMSMessage | null> {
  const record = await storedMessages.getMessageById(uid)
  return record && readMessage(record)
}

/** A page of the messages before that time, newest first. */
export async function messagesBefore(session_id: string, timestamp: bigint): Promise<SMSMessage[]> {
  return (await storedMessages.getOlderMessages(session_id, { timestamp })).map(readMessage)
}

export async function persistSession(id: string): Promise<void> {
  const conversation = store.getters['sms/getConversation'](id)
  if (conversation) await storedSessions.updateSession(conversation)
}

/** Changes a conversation in the state and in the local store. */
export async function changeSession(change: Partial<SMSConversation> & { id: string }): Promise<void> {
  commit('sms/UPDATE_SESSION', change)
  await persistSession(change.id)
}
