// What the desktop program has in a message store, read from its file.
import { globSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import type { Program } from '#e2e/program.ts'

export function storedCounts({ home }: Program, name: string): { chats?: unknown; messages?: unknown } {
  const [file = ''] = globSync(`.config/**/*${name}`, { cwd: home })
  const db = new DatabaseSync(join(home, file), { readOnly: true })
  const counts = db
    .prepare('SELECT (SELECT count(*) FROM sessions) AS chats, count(*) AS messages FROM messages')
    .get()
  db.close()
  return { ...counts }
}
