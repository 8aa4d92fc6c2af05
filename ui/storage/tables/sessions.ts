// Stores chat sessions and up to where the chat is synchronised.
import type { BatchStatement, SqlRow, SqlValue } from '#host/types/data.ts'
import {
  ChatGroupType,
  ChatSession,
  ChatSessionType,
  type ChatGroup,
  type PinnedMessage,
} from '#ui/chat/records/chatSession.ts'
import type { Message } from '#ui/chat/records/message.ts'
import { logger } from '#ui/foundation/logger.ts'
import { nextTask } from '#ui/foundation/nextTask.ts'
import { chunks, insertRows, placeholders, ROWS_IN_STATEMENT } from '#ui/storage/tables/connection.ts'
import { sessionsWithLastMessages } from '#ui/storage/tables/lastMessages.ts'
import {
  createMessage,
  normalizeTimestamp,
  readEach,
  selectColumns,
  selectedColumns,
  text,
} from '#ui/storage/tables/messageRows.ts'
import { ThreadTable } from '#ui/storage/tables/threads.ts'
import { msSince } from '#ui/storage/timing.ts'

const columns = [
  'id',
  'type',
  'unread_count',
  'admin',
  'participant_count',
  'active',
  'group_name',
  'muted',
  'pinned_timestamp',
  'pinned_message',
  'group_type',
  'last_delivered_msg_id',
  'message_id',
  'remote',
  'icon_metadata',
  'participants_hash',
  'pinned_message_origin',
  'pinned_message_timestamp',
  'manual_unread',
]
const intoSessions = `INSERT OR REPLACE INTO sessions (${columns.join(', ')})`
const saveTimestamp = 'INSERT OR REPLACE INTO sync (key, value) VALUES (?, ?)'
const getTimestamp = "SELECT value FROM sync WHERE key = 'timestamp'"
const clearChats = [
  ...['messages', 'sessions', 'threads', 'participants'].map((table) => `DELETE FROM ${table}`),
  "DELETE FROM sync WHERE key = 'timestamp'",
]
/** The time of a pin is a 64-bit number, so it is read as a text. */
const selectedSessionColumns = columns.map((name) => ({
  name,
  value: name === 'pinned_message_timestamp' ? `CAST(${name} AS TEXT)` : name,
}))
const getSession = 'SELECT id, pinned_timestamp, participants_hash FROM sessions WHERE id = ?'

const getPinnedMessages = `SELECT ${selectColumns()} FROM sessions JOIN messages
  ON messages.id = sessions.pinned_message`
const getUnstoredPins = `SELECT id FROM sessions
  WHERE pinned_message <> '' AND NOT EXISTS (SELECT 1 FROM messages WHERE id = sessions.pinned_message)`

export abstract class SessionTable extends ThreadTable {
  getTimestamp(): Promise<bigint> {
    return this.attempt('Error reading sync timestamp', 0n, async () => {
      const [row] = await this.query(getTimestamp)
      return normalizeTimestamp(row?.value ?? 0)
    })
  }

  /** The timestamp is stored after all the sessions or not at all: what it covers is never asked for again. */
  async updateMultipleAndSaveTimestamp(sessions: ChatSession[], timestamp: bigint): Promise<void> {
    await this.#store(sessions, { sql: saveTimestamp, params: ['timestamp', String(timestamp)] })
  }

  async insertSessions(sessions: ChatSession[] = []): Promise<void> {
    if (sessions.length > 0) await this.#store(sessions)
  }

  upsert(session: ChatSession): Promise<void> {
    return this.insertSessions([session])
  }

  getAllSessions(): Promise<ChatSession[]> {
    return this.attempt({ error: 'Error reading all sessions' }, [], async () => {
      const [sessions, lastMessages, pinnedMessages] = await Promise.all([
        this.queryMany(selectedSessionColumns, 'sessions'),
        this.queryMany(selectedColumns(), sessionsWithLastMessages),
        this.query(getPinnedMessages),
      ])
      const last = readMessages(lastMessages.map(withoutEditMark), 'session_id')
      const pinned = readMessages(pinnedMessages, 'id')
      return sessions.map((row) =>
        createSession(row, last.get(text(row.id)), pinned.get(text(row.pinned_message))),
      )
    })
  }

  getSession(sessionId: string): Promise<ChatSession> {
    return this.attempt({ error: 'Error reading session by id' }, new ChatSession(), async () => {
      const [row] = await this.query(getSession, [sessionId])
      if (!row) return new ChatSession()
      return new ChatSession({
        id: text(row.id),
        pinned_timestamp: normalizeTimestamp(row.pinned_timestamp ?? 0),
        group: { participants_hash: text(row.participants_hash) },
      })
    })
  }

  getSessionsWithUnstoredPin(): Promise<string[]> {
    return this.attempt('Error reading the pins of sessions', [], async () =>
      (await this.query(getUnstoredPins)).map(({ id }) => text(id)),
    )
  }

  /** Deletes the sessions' own rows; messages and threads are cleared by themselves. */
  async deleteMultiple(sessionIds: string[] = []): Promise<void> {
    const ids = sessionIds.filter(Boolean)
    if (ids.length === 0) return
    const statement = `DELETE FROM sessions WHERE id IN (${placeholders(ids)})`
    await this.attemptWrite({ error: 'Error on deleting sessions' }, statement, ids)
  }

  clearChats(): Promise<void> {
    return this.report('Error on clearing the chats', () =>
      this.writeBatch(clearChats.map((sql) => ({ sql, params: [] }))),
    )
  }

  async #store(sessions: ChatSession[], timestamp?: BatchStatement): Promise<void> {
    await this.attempt('Error inserting sessions into database', undefined, async () => {
      const started = performance.now()
      const insert = (some: ChatSession[]) => insertRows(intoSessions, some.map(sessionValues))
      const slices = chunks(sessions, ROWS_IN_STATEMENT)
      const last = slices.splice(-1)
      // Thousands of sessions at once would hold up the page.
      for (const slice of slices) await this.writeBatch([insert(slice)]).then(nextTask)
      await this.writeBatch([...last.map(insert), ...(timestamp ? [timestamp] : [])])
      const durationMs = msSince(started)
      logger.database.debug('Sessions insert completed', { count: sessions.length, durationMs })
    })
  }
}

function sessionValues(session: ChatSession): SqlValue[] {
  const { pinned_message: pinned } = session
  const group = session.type === ChatSessionType.GROUP_CHAT ? (session.group ?? {}) : undefined
  return [
    session.id,
    session.type,
    session.unread,
    group?.admin ?? '',
    group ? (group.participant_count ?? 0) : 2,
    group ? Number(group.active ?? 0) : 1,
    group?.name ?? '',
    Number(group?.muted ?? 0),
    String(session.pinned_timestamp),
    pinned?.id ?? null,
    group?.group_type === ChatGroupType.SHARED ? 1 : 0,
    session.last_delivered_msg_id ?? '',
    session.message?.id ?? '',
    group ? '' : (session.remote ?? ''),
    group?.icon ?? '',
    group?.participants_hash ?? '',
    pinned?.user_id ?? null,
    pinned ? BigInt(pinned.pin_timestamp ?? pinned.timestamp) : null,
    session.marked_unread,
  ]
}

const readMessages = (rows: SqlRow[], key: 'id' | 'session_id'): Map<string, Message> =>
  new Map(readEach(rows, createMessage).map((message) => [message[key], message]))

/** The list of sessions doesn't say that a last message was edited. */
const withoutEditMark = (row: SqlRow): SqlRow => ({ ...row, edited_timestamp: 0 })

function createSession(row: SqlRow, lastMessage?: Message, pinnedMessage?: Message): ChatSession {
  return new ChatSession({
    id: text(row.id),
    type: text(row.type),
    remote: text(row.remote),
    unread: Number(row.unread_count ?? 0),
    marked_unread: row.manual_unread === 1,
    last_delivered_msg_id: text(row.last_delivered_msg_id),
    pinned_timestamp: normalizeTimestamp(row.pinned_timestamp ?? 0),
    ...(row.type === ChatSessionType.GROUP_CHAT && { group: createGroup(row) }),
    pinned_message: pinnedMessage ? createPin(row, pinnedMessage) : null,
    message: lastMessage,
  })
}

const createGroup = (row: SqlRow): ChatGroup => ({
  active: Number(row.active),
  admin: text(row.admin),
  group_type: row.group_type === 0 ? ChatGroupType.STANDARD : ChatGroupType.SHARED,
  icon: text(row.icon_metadata),
  muted: Boolean(row.muted),
  name: text(row.group_name),
  participant_count: Number(row.participant_count),
  ...(row.participants_hash ? { participants_hash: text(row.participants_hash) } : {}),
})

const createPin = (row: SqlRow, message: Message): PinnedMessage =>
  Object.assign(message, {
    user_id: text(row.pinned_message_origin),
    pin_timestamp: String(row.pinned_message_timestamp ?? message.timestamp),
  })
