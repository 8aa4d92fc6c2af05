// Messages of a session's main list have an empty thread id; older files hold NULL there, which no comparison finds.
import type { Migration } from '#ui/storage/schema/runMigrations.ts'

export const migration2: Migration = {
  version: 2,
  description: 'Backfill NULL thread_id values to empty string',
  sql: ["UPDATE messages SET thread_id = '' WHERE thread_id IS NULL"],
}
