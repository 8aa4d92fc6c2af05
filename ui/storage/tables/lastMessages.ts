// Which message is each conversation's last. The page needs them first, so it has them read before it loads the store.

/** A session's row names the message that was its last when the row was written; newer ones may have come since. */
export const sessionsWithLastMessages = `sessions JOIN messages ON messages.rowid = coalesce(
  (SELECT rowid FROM messages WHERE session_id = sessions.id AND thread_id = '' AND deleted = 0
    ORDER BY timestamp DESC, rowid DESC LIMIT 1),
  (SELECT rowid FROM messages WHERE id = sessions.message_id))`

/**
 * Takes all last messages from the disk into SQLite's memory, and gives only one number. It does nothing in an older
 * file, which gets the index only when the store opens: without it the host would stand still for seconds.
 */
export const touchLastMessages = `SELECT total(length(body)) AS length FROM ${sessionsWithLastMessages}
  WHERE EXISTS (SELECT 1 FROM sqlite_schema WHERE name = 'idx_messages_session_thread_timestamp')`
