// The tables of the user's file as they are today. Every statement leaves alone what is there, so all of them run at
// each opening; what has to change in older files is a migration.
import {
  createDeleteTrigger,
  createUpdateTrigger,
} from '#ui/storage/schema/migrations/3-full-text-triggers.ts'

/**
 * Times are kept as decimal text, so that every reader gets all 64 bits. A reply carries its thread's id, a message of
 * the main list an empty text.
 */
const createMessagesTable = `CREATE TABLE IF NOT EXISTS messages (
  id TEXT PRIMARY KEY,
  session_id TEXT,
  body TEXT,
  timestamp TEXT,
  type TEXT,
  status TEXT,
  origin TEXT,
  deleted INTEGER,
  thread_root INTEGER,
  edited_timestamp TEXT,
  last_reaction_type INTEGER,
  my_reaction_type INTEGER,
  reaction_count INTEGER,
  metadata TEXT,
  reply_to TEXT,
  thread_id TEXT
)`

const createSessionsTable = `CREATE TABLE IF NOT EXISTS sessions (
  id TEXT PRIMARY KEY,
  type TEXT,
  unread_count INTEGER,
  admin TEXT,
  participant_count INTEGER,
  active INTEGER,
  group_name TEXT,
  muted INTEGER,
  pinned_timestamp TEXT,
  pinned_message TEXT,
  group_type INTEGER,
  last_delivered_msg_id TEXT,
  message_id TEXT,
  remote TEXT,
  icon_metadata TEXT,
  participants_hash TEXT,
  pinned_message_origin TEXT,
  pinned_message_timestamp INTEGER,
  manual_unread INTEGER
)`

const createThreadsTable = `CREATE TABLE IF NOT EXISTS threads (
  id TEXT PRIMARY KEY,
  session_id TEXT,
  name TEXT,
  origin TEXT,
  unread INTEGER,
  muted INTEGER,
  initial_message_fetch_done INTEGER,
  has_new_messages_since_last_sync INTEGER,
  num_of_new_messages_since_login INTEGER
)`

// The words of the messages, without a copy of their text. Two and three letters are where prefixes match most.
const createMessagesFtsTable = `CREATE VIRTUAL TABLE IF NOT EXISTS messages_fts USING fts5 (
  body, content = 'messages', content_rowid = 'rowid', tokenize = "unicode61 tokenchars '_'", prefix = '2 3'
)`

/**
 * The chat's tables in the order in which they are created. The full-text triggers and the chat indexes follow before
 * the other tables.
 */
export const chatTables = [
  createMessagesTable,
  createSessionsTable,
  createThreadsTable,
  // Marks are numbers or texts and come back as they were stored.
  'CREATE TABLE IF NOT EXISTS sync (key TEXT PRIMARY KEY, value)',
  'CREATE TABLE IF NOT EXISTS settings (key TEXT PRIMARY KEY, value TEXT)',
  createMessagesFtsTable,
]

export const otherTables = [
  `CREATE TABLE IF NOT EXISTS participants (
    session_id TEXT, user_id TEXT, UNIQUE (session_id, user_id)
  )`,
  'CREATE INDEX IF NOT EXISTS idx_participants_session_id ON participants (session_id)',
  `CREATE TABLE IF NOT EXISTS call_history (
    id TEXT PRIMARY KEY, timestamp INTEGER NOT NULL, data TEXT NOT NULL
  )`,
  'CREATE INDEX IF NOT EXISTS idx_call_history_timestamp ON call_history (timestamp)',
  `CREATE TABLE IF NOT EXISTS meeting_messages (
    message_id TEXT PRIMARY KEY, meeting_id TEXT NOT NULL, timestamp INTEGER NOT NULL, data TEXT NOT NULL
  )`,
  `CREATE INDEX IF NOT EXISTS idx_meeting_messages_meeting_timestamp
    ON meeting_messages (meeting_id, timestamp)`,
  `CREATE TABLE IF NOT EXISTS meeting_participants (
    meeting_id TEXT NOT NULL, uuid TEXT NOT NULL, data TEXT NOT NULL, PRIMARY KEY (meeting_id, uuid)
  )`,
  'CREATE INDEX IF NOT EXISTS idx_meeting_participants_meeting_id ON meeting_participants (meeting_id)',
  'CREATE TABLE IF NOT EXISTS sms_sessions (id TEXT PRIMARY KEY, data TEXT NOT NULL)',
  `CREATE TABLE IF NOT EXISTS sms_messages (
    uid TEXT PRIMARY KEY, session_id TEXT NOT NULL, timestamp INTEGER NOT NULL, data TEXT NOT NULL
  )`,
  'CREATE INDEX IF NOT EXISTS idx_sms_messages_session_timestamp ON sms_messages (session_id, timestamp)',
  `CREATE TABLE IF NOT EXISTS sms_session_message_timestamps (
    session_id TEXT PRIMARY KEY, timestamp INTEGER NOT NULL
  )`,
  // The files' names lie beside the messages, so that rewriting a message doesn't forget where its file lies.
  'CREATE TABLE IF NOT EXISTS message_files (message_id TEXT PRIMARY KEY, file_path TEXT NOT NULL)',
]

/** The triggers that keep the full-text index in step with the messages. */
export const ftsTriggers = [
  {
    kind: 'AI',
    sql: `CREATE TRIGGER IF NOT EXISTS messages_fts_ai AFTER INSERT ON messages BEGIN
  INSERT INTO messages_fts (rowid, body) VALUES (new.rowid, new.body);
END`,
  },
  { kind: 'AD', sql: createDeleteTrigger },
  { kind: 'AU', sql: createUpdateTrigger },
]

/** The full-text tables, each with the version whose rebuild it must have seen. */
export const FTS_INDEXES = [{ table: 'messages_fts', version: 1 }]
