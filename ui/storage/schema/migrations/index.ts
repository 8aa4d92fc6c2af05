// What brings an older file to the current schema: one file for each step, named by its number. A step that has landed
// never changes, since files out there have run it. One that failed runs again from its start at the next opening, so
// every statement can run twice.
import { migration1 } from '#ui/storage/schema/migrations/1-pinned-message-timestamp.ts'
import { migration2 } from '#ui/storage/schema/migrations/2-thread-id-never-null.ts'
import { migration3 } from '#ui/storage/schema/migrations/3-full-text-triggers.ts'
import type { Migration } from '#ui/storage/schema/runMigrations.ts'

export const migrations: Migration[] = [migration1, migration2, migration3]
