// Sessions say when their pinned message was pinned.
import type { Migration } from '#ui/storage/schema/runMigrations.ts'

export const migration1: Migration = {
  version: 1,
  description: 'Add pinned_message_timestamp column to sessions',
  up: async ({ columnExists, executeSql }) => {
    if (await columnExists('sessions', 'pinned_message_timestamp')) return
    await executeSql('ALTER TABLE sessions ADD COLUMN pinned_message_timestamp INTEGER')
  },
}
