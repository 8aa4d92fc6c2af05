// What the user reads counts as read at once, and the word of it can get lost on its way. Nothing is sent again, so
// after the next synchronisation the server is asked what it still holds for unread.
import { ChatActionIds, MSG_COUNT } from '#ui/chat/engine/actionIds.ts'
import { heldSession, isOwn } from '#ui/chat/engine/lookups.ts'
import { fetchSession } from '#ui/chat/engine/senders.ts'
import { forgetRepliesBelowGap } from '#ui/chat/engine/threadGaps.ts'
import { MessageStatus, type Message } from '#ui/chat/records/message.ts'
import { isText, listOf } from '#ui/chat/records/serverRecords.ts'
import { parseJson } from '#ui/foundation/checks.ts'
import type { IDatabaseService } from '#ui/storage/databaseService.ts'

/** The setting with the list of what the user has read: "session|" or "session|thread", with their ids. */
const UNCONFIRMED = 'chat-unconfirmed-reads'

const read = async (db: IDatabaseService) => listOf(parseJson(await db.getSettingValue(UNCONFIRMED)), isText)
const sessionOf = (key: string) => key.split('|')[0] ?? ''

async function change(db: IDatabaseService, apply: (keys: string[]) => string[]): Promise<void> {
  const before = await read(db)
  const after = [...new Set(apply(before))]
  if (after.length !== before.length) await db.setSettingValue(UNCONFIRMED, JSON.stringify(after))
}

export const noteRead = (db: IDatabaseService, sessionId: string, threadId = ''): Promise<void> =>
  change(db, (keys) => [...keys, `${sessionId}|${threadId}`])

export const confirmRead = (db: IDatabaseService, sessionId: string, threadId = ''): Promise<void> =>
  change(db, (keys) => keys.filter((key) => key !== `${sessionId}|${threadId}`))

export async function askAboutReads(db: IDatabaseService): Promise<void> {
  await change(db, (keys) => keys.filter((key) => heldSession(sessionOf(key))))
  for (const id of new Set((await read(db)).map(sessionOf))) fetchSession(id, ChatActionIds.FETCH_READ_STATE)
}

/** The user's own messages are never unread, but events are, whoever has caused them. */
const canBeUnread = (message: Message): boolean =>
  !message.deleted && (message.isEventType || !isOwn(message))

/** Marks as many of the newest messages as unseen as the server counts for unread. */
export async function takeBackReads(db: IDatabaseService, sessionId: string, unread: number): Promise<void> {
  const threads = (await db.getMultipleBySessionId(sessionId)).filter((thread) => thread.unread > 0)
  // The newest replies are counted below, so none of them may be missing.
  for (const thread of threads) await forgetRepliesBelowGap(db, thread)
  const lists = [{ id: '', unread }, ...threads]
  for (const { id, unread: count } of lists) {
    const newest = await (id ? db.getFromThread(id, count + MSG_COUNT) : db.get(sessionId, count + MSG_COUNT))
    for (const message of newest.filter(canBeUnread).slice(0, count))
      if (message.status === MessageStatus.SEEN) await db.updateStatus(message.id, MessageStatus.SENT)
  }
  await change(db, (keys) => keys.filter((key) => sessionOf(key) !== sessionId))
}
