// Reads the signed-in user's chats for an assistant. The file is opened for each question, since it may be set aside at
// any time.
import { DatabaseSync, type SQLInputValue } from 'node:sqlite'
import { readRows } from '#host/services/database/values.ts'

export interface SessionRow {
  id: string
  type: string
  group_name: string | null
  /** The other party of a chat of two. */
  remote: string | null
  participant_count: number | null
  message_count: number
  /** In nanoseconds since 1970. */
  last_message_time: string | null
}

export interface MessageRow {
  timestamp: string
  type: string
  body: string
  from: string
}

export interface DayRow extends MessageRow, Pick<SessionRow, 'group_name' | 'remote'> {
  session_id: string
  session_type: string
}

const messageColumns = 'm.timestamp, m.type, m.body, m.origin AS "from"'

/**
 * Only the index of each conversation's times is read, and that of its deleted messages: to look at every message of a
 * long history would hold all windows up.
 */
const sessionsWhere = (condition: string, limit: string) => `
  WITH newest AS (
    SELECT id, type, group_name, remote, participant_count, (
      SELECT timestamp FROM messages WHERE session_id = sessions.id AND deleted = 0
      ORDER BY timestamp DESC LIMIT 1
    ) AS last_message_time
    FROM sessions WHERE ${condition}
    ORDER BY last_message_time IS NULL, last_message_time DESC ${limit}
  )
  SELECT *, (SELECT count(*) FROM messages WHERE session_id = newest.id)
    - (SELECT count(*) FROM messages WHERE session_id = newest.id AND deleted = 1) AS message_count
  FROM newest`

/**
 * A pattern for LIKE that finds whatever contains the text. Signs that LIKE takes for wildcards stand for themselves.
 */
const containing = (text: string) => `%${text.replace(/[%_\\]/g, '\\$&')}%`

export const MOST_SESSIONS = 200
export const MOST_OF_A_DAY = 500

const FIRST = '0'
const LAST = '9'.repeat(19)

export class ChatHistory {
  readonly #database: DatabaseSync

  /** Fails where the file can't be opened. */
  constructor(path: string) {
    this.#database = new DatabaseSync(path, { readOnly: true })
  }

  close(): void {
    this.#database.close()
  }

  listSessions(type: string, limit = MOST_SESSIONS): SessionRow[] {
    const condition = type === 'all' ? '?1 IS NOT NULL' : 'type = ?1'
    return this.#read(sessionsWhere(condition, 'LIMIT ?2'), type, BigInt(limit))
  }

  findSessionsByRemote(userId: string): SessionRow[] {
    return this.#read(sessionsWhere("type = 'chat' AND remote = ?", ''), userId)
  }

  /** Leaves the figures out, since whoever knows the id has no use for them. */
  findSessionById(id: string): SessionRow | undefined {
    return this.#read<SessionRow>(
      `SELECT id, type, group_name, remote, participant_count, 0 AS message_count, NULL AS last_message_time
       FROM sessions WHERE id = ?`,
      id,
    )[0]
  }

  findSessionsByGroupName(name: string): SessionRow[] {
    const condition = `type = 'group_chat' AND group_name LIKE ? ESCAPE '\\'`
    return this.#read(sessionsWhere(condition, ''), containing(name))
  }

  /** The newest messages of a conversation in the given time, oldest first. */
  getMessages(sessionId: string, from = FIRST, to = LAST, limit = 100): MessageRow[] {
    const rows = this.#read<MessageRow>(
      `SELECT ${messageColumns} FROM messages m
       WHERE session_id = ? AND thread_id = '' AND timestamp BETWEEN ? AND ? AND deleted = 0
       ORDER BY timestamp DESC LIMIT ?`,
      sessionId,
      from,
      to,
      limit,
    )
    return rows.reverse()
  }

  getMessagesByDateRange(from: string, to: string, limit = MOST_OF_A_DAY): DayRow[] {
    return this.#read(
      `SELECT ${messageColumns}, m.session_id, s.type AS session_type, s.group_name, s.remote
       FROM sessions s JOIN messages m ON m.session_id = s.id
       WHERE m.thread_id = '' AND m.timestamp BETWEEN ? AND ? AND m.deleted = 0
       ORDER BY m.timestamp LIMIT ?`,
      from,
      to,
      BigInt(limit),
    )
  }

  #read<Row>(sql: string, ...values: SQLInputValue[]): Row[] {
    const statement = this.#database.prepare(sql)
    const toRow = readRows(statement)
    return (statement.all(...values) as unknown as Parameters<typeof toRow>[0][]).map(toRow) as Row[]
  }
}
