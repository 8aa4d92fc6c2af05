// Stores SMS conversations and messages, each as JSON, and up to where they are synchronised.
import type { SqlRow, SqlValue } from '#host/types/data.ts'
import {
  SMS_FETCH_MORE_MESSAGES_LIMIT,
  type StoredSmsConversation,
  type StoredSmsMessage,
} from '#ui/sms/records/sms.ts'
import { toJson } from '#ui/storage/json.ts'
import { placeholders } from '#ui/storage/tables/connection.ts'
import { MeetingTables } from '#ui/storage/tables/meetings.ts'
import { normalizeTimestamp, readEach, text } from '#ui/storage/tables/messageRows.ts'

const smsSessionsGetAll = 'SELECT data FROM sms_sessions'
const smsSessionsGetById = 'SELECT data FROM sms_sessions WHERE id = ?'
const smsSessionsUpsert = 'INSERT OR REPLACE INTO sms_sessions (id, data) VALUES (?, ?)'
const smsSessionsDeleteOne = 'DELETE FROM sms_sessions WHERE id = ?'
const smsGetTimestamp = "SELECT value FROM sync WHERE key = 'sms_timestamp'"
const smsSaveTimestamp = `INSERT INTO sync (key, value) VALUES ('sms_timestamp', ?)
  ON CONFLICT (key) DO UPDATE SET value = excluded.value`
const smsMessagesGetById = 'SELECT data FROM sms_messages WHERE uid = ?'
const smsMessagesGetBySessionId = 'SELECT data FROM sms_messages WHERE session_id = ? ORDER BY timestamp ASC'
const smsMessagesGetOlder = `SELECT data FROM sms_messages WHERE session_id = ? AND timestamp < ?
  ORDER BY timestamp DESC LIMIT ?`
const smsMessagesUpsert = `INSERT OR REPLACE INTO sms_messages (uid, session_id, timestamp, data)
  VALUES (?, ?, ?, ?)`
const smsMessagesDelete = 'DELETE FROM sms_messages WHERE uid = ?'
const smsSessionMessageTimestampGet =
  'SELECT timestamp FROM sms_session_message_timestamps WHERE session_id = ?'
const smsSessionMessageTimestampUpsert =
  'INSERT OR REPLACE INTO sms_session_message_timestamps (session_id, timestamp) VALUES (?, ?)'

export abstract class SmsTables extends MeetingTables {
  getSmsTimestamp(): Promise<bigint> {
    return this.attempt('Error getting SMS timestamp', 0n, async () => {
      const [row] = await this.query(smsGetTimestamp)
      return normalizeTimestamp(row?.value ?? 0)
    })
  }

  updateSmsTimestamp(timestamp: bigint): Promise<void> {
    return this.attemptWrite('Error updating SMS timestamp', smsSaveTimestamp, [String(timestamp)])
  }

  getSmsSessionById(sessionId: string): Promise<StoredSmsConversation | null> {
    return this.attempt(
      'Error getting SMS session by id',
      null,
      async () => {
        const [row] = await this.query(smsSessionsGetById, [sessionId])
        return row ? parseConversation(row) : null
      },
      { sessionId },
    )
  }

  getAllSmsSessions(): Promise<StoredSmsConversation[]> {
    return this.attempt('Error getting all SMS sessions', [], async () =>
      readEach(await this.query(smsSessionsGetAll), parseConversation),
    )
  }

  updateSmsSessions(conversations: StoredSmsConversation[]): Promise<void> {
    return this.attempt('Error updating SMS sessions', undefined, () =>
      this.writeEach(smsSessionsUpsert, conversations.map(conversationValues)),
    )
  }

  updateSmsSession(conversation: StoredSmsConversation): Promise<void> {
    const params = conversationValues(conversation)
    return this.attemptWrite('Error updating SMS session', smsSessionsUpsert, params)
  }

  updateSmsSessionsAndSaveTimestamp(
    conversations: StoredSmsConversation[],
    timestamp: bigint,
  ): Promise<void> {
    return this.attempt('Error updating SMS sessions and timestamp', undefined, () =>
      this.writeBatch([
        { sql: smsSaveTimestamp, params: [String(timestamp)] },
        ...conversations.map((one) => ({ sql: smsSessionsUpsert, params: conversationValues(one) })),
      ]),
    )
  }

  async deleteSmsSessions(sessionIds: string[]): Promise<void> {
    if (sessionIds.length === 0) return
    const statement = `DELETE FROM sms_sessions WHERE id IN (${placeholders(sessionIds)})`
    await this.attemptWrite('Error deleting SMS sessions', statement, sessionIds)
  }

  deleteSmsSession({ id }: StoredSmsConversation): Promise<void> {
    return this.attemptWrite('Error deleting SMS session', smsSessionsDeleteOne, [id])
  }

  getSmsMessageById(uid: string): Promise<StoredSmsMessage | null> {
    return this.attempt('Error getting SMS message by id', null, async () => {
      const [row] = await this.query(smsMessagesGetById, [uid])
      return row ? parseSmsMessage(row) : null
    })
  }

  getSmsMessagesBySessionId(sessionId: string): Promise<StoredSmsMessage[]> {
    return this.attempt(
      'Error getting SMS messages by session',
      [],
      async () => readEach(await this.query(smsMessagesGetBySessionId, [sessionId]), parseSmsMessage),
      { sessionId },
    )
  }

  getOlderSmsMessages(page: { sessionId: string; oldestTimestamp: bigint }): Promise<StoredSmsMessage[]> {
    return this.attempt('Error getting older SMS messages', [], async () => {
      const params = [page.sessionId, String(page.oldestTimestamp), SMS_FETCH_MORE_MESSAGES_LIMIT]
      return readEach(await this.query(smsMessagesGetOlder, params), parseSmsMessage)
    })
  }

  upsertSmsMessages(messages: StoredSmsMessage[]): Promise<void> {
    return this.attempt('Error updating SMS messages', undefined, () =>
      this.writeEach(smsMessagesUpsert, messages.map(smsMessageValues)),
    )
  }

  deleteSmsMessage(uid: string): Promise<void> {
    return this.attemptWrite('Error deleting SMS message', smsMessagesDelete, [uid])
  }

  getSmsSessionLastMessageTimestamp(sessionId: string): Promise<bigint | null> {
    return this.attempt('Error getting SMS session last message timestamp', null, async () => {
      const [row] = await this.query(smsSessionMessageTimestampGet, [sessionId])
      return row ? normalizeTimestamp(row.timestamp) : null
    })
  }

  updateSmsSessionLastMessageTimestamp(sessionId: string, timestamp: bigint): Promise<void> {
    const failure = 'Error updating SMS session last message timestamp'
    return this.attemptWrite(failure, smsSessionMessageTimestampUpsert, [sessionId, timestamp])
  }
}

const conversationValues = (conversation: StoredSmsConversation): SqlValue[] => [
  conversation.id,
  toJson(conversation),
]

const parseConversation = (row: SqlRow) => JSON.parse(text(row.data)) as StoredSmsConversation

// The engine may hand over a message that has no time yet.
const smsMessageValues = (
  message: Omit<StoredSmsMessage, 'timestamp'> & { timestamp?: bigint },
): SqlValue[] => {
  const timestamp = String(message.timestamp ?? 0n)
  return [message.uid, message.session_id, timestamp, toJson({ ...message, timestamp })]
}

function parseSmsMessage(row: SqlRow): StoredSmsMessage {
  const message = JSON.parse(text(row.data)) as Omit<StoredSmsMessage, 'timestamp'> & { timestamp: string }
  return { ...message, timestamp: BigInt(message.timestamp) }
}
