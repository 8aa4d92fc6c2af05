// The indexes of chat messages and threads. Three of them can be switched off, to see what they are worth.

const INDEX_SWITCH_STORAGE_KEY = 'chat-db-indexes'

const createIndexMessageSessionTimestamp =
  'CREATE INDEX IF NOT EXISTS idx_messages_session_timestamp ON messages (session_id, timestamp)'
const createIndexMessageThreadTimestamp =
  'CREATE INDEX IF NOT EXISTS idx_messages_thread_timestamp ON messages (thread_id, timestamp)'
const createIndexThreadsSessionId =
  'CREATE INDEX IF NOT EXISTS idx_threads_session_id ON threads (session_id)'
/** Pages of a conversation are read through this one: it always stays. */
const createIndexMessageSessionThreadTimestamp = `CREATE INDEX IF NOT EXISTS idx_messages_session_thread_timestamp
  ON messages (session_id, thread_id, timestamp)`

export const indexesOn = [
  createIndexMessageSessionTimestamp,
  createIndexMessageThreadTimestamp,
  createIndexThreadsSessionId,
  createIndexMessageSessionThreadTimestamp,
]

export const indexesOff = [
  'DROP INDEX IF EXISTS idx_messages_session_timestamp',
  'DROP INDEX IF EXISTS idx_messages_thread_timestamp',
  'DROP INDEX IF EXISTS idx_threads_session_id',
  createIndexMessageSessionThreadTimestamp,
]

/**
 * What a search reads: the newest of many matches without looking at the others, and the names of files without the
 * messages between them. A statement uses them only when it repeats their condition word for word.
 */
export const isText = "type NOT IN ('event', 'voice') AND deleted = 0"
export const isAttachment = "type IN ('file', 'voice')"
export const searchIndexes = [
  `CREATE INDEX IF NOT EXISTS idx_messages_search_text ON messages (timestamp) WHERE ${isText}`,
  `CREATE INDEX IF NOT EXISTS idx_messages_search_attachment ON messages (type, deleted, timestamp, body)
    WHERE ${isAttachment}`,
]

export function isChatDbIndexingEnabled(): boolean {
  if (typeof localStorage === 'undefined') return true
  return !['false', '0', 'off'].includes(localStorage.getItem(INDEX_SWITCH_STORAGE_KEY) ?? '')
}
