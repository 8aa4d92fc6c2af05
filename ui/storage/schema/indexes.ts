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

/** Which messages the partial indexes hold. A statement uses one only where it repeats the condition word for word. */
export const isText = "type NOT IN ('event', 'voice') AND deleted = 0"
export const isAttachment = "type IN ('file', 'voice')"
export const isEvent = "type = 'event'"
export const isUnderWay = "status IN ('sent', 'delivered')"

export const partialIndexes = [
  // A search finds the newest of many matches without looking at the others.
  `CREATE INDEX IF NOT EXISTS idx_messages_text ON messages (timestamp) WHERE ${isText}`,
  // A search for file names reads no messages but these.
  `CREATE INDEX IF NOT EXISTS idx_messages_attachment ON messages (type, deleted, timestamp, body)
    WHERE ${isAttachment}`,
  `CREATE INDEX IF NOT EXISTS idx_messages_event ON messages (session_id, timestamp) WHERE ${isEvent}`,
  // In a long conversation only the last messages still change their status.
  `CREATE INDEX IF NOT EXISTS idx_messages_under_way ON messages (session_id, thread_id, timestamp)
    WHERE ${isUnderWay}`,
  // A conversation's messages are counted without a look at each.
  'CREATE INDEX IF NOT EXISTS idx_messages_deleted ON messages (session_id) WHERE deleted = 1',
]

export function isChatDbIndexingEnabled(): boolean {
  if (typeof localStorage === 'undefined') return true
  return !['false', '0', 'off'].includes(localStorage.getItem(INDEX_SWITCH_STORAGE_KEY) ?? '')
}
