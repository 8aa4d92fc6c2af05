// Older triggers left words of deleted and changed messages in the full-text index.
import type { Migration } from '#ui/storage/schema/runMigrations.ts'

export const createDeleteTrigger = `CREATE TRIGGER IF NOT EXISTS messages_fts_ad AFTER DELETE ON messages BEGIN
  INSERT INTO messages_fts (messages_fts, rowid, body) VALUES ('delete', old.rowid, old.body);
END`

// Most updates leave the text alone: a new status, a reaction.
export const createUpdateTrigger = `CREATE TRIGGER IF NOT EXISTS messages_fts_au AFTER UPDATE ON messages
WHEN old.body IS NOT new.body BEGIN
  INSERT INTO messages_fts (messages_fts, rowid, body) VALUES ('delete', old.rowid, old.body);
  INSERT INTO messages_fts (rowid, body) VALUES (new.rowid, new.body);
END`

export const migration3: Migration = {
  version: 3,
  description: 'Replace messages_fts delete/update triggers',
  sql: [
    'DROP TRIGGER IF EXISTS messages_fts_ad',
    createDeleteTrigger,
    'DROP TRIGGER IF EXISTS messages_fts_au',
    createUpdateTrigger,
  ],
}
