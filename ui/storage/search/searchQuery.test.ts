// The search looks at few of many matches. Here it is held against one that looks at every message.
import '#ui/testing/page.ts'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { makeStore } from '#e2e/storage/madeStore.ts'
import { createSearchQuery } from '#ui/storage/search/searchQuery.ts'

interface Row {
  id: string
  body: string
  type: string
  timestamp: string
}

const folder = mkdtempSync(join(tmpdir(), 'search-'))
let db: DatabaseSync
let messages: Row[]
beforeAll(() => {
  const file = join(folder, 'user.db')
  makeStore(file, { messages: 30_000, conversations: 50 })
  db = new DatabaseSync(file)
  // History arrives in any order: the messages stored last aren't the newest.
  db.exec('UPDATE messages SET timestamp = 10000000 + substr(id, 3) * 7919 % 30011')
  messages = db.prepare('SELECT id, body, type, timestamp FROM messages').all() as unknown as Row[]
})
afterAll(() => {
  db.close()
  rmSync(folder, { recursive: true })
})

function searchAll(words: string[]): string[] {
  const score = ({ body, type }: Row): number => {
    const held = words.filter((word) => body.includes(word)).length
    if (body.split(/\W+/).some((part) => words.some((word) => part.startsWith(word)))) return held
    const name = body.slice(body.indexOf('"name":"') + 8)
    return type === 'file' && words.some((word) => name.includes(word)) ? 0 : -1
  }
  return messages
    .map((message) => ({ ...message, rank: score(message) }))
    .filter(({ rank }) => rank >= 0)
    .sort((a, b) => b.rank - a.rank || Number(b.timestamp) - Number(a.timestamp))
    .slice(0, 100)
    .map(({ id }) => id)
}

test.each([
  'harbour',
  'ka',
  'pdf',
  'lantern',
  'harbour lantern',
  'harbour ka',
  'kalo milo harbour',
  'harbour nowhere',
])('%s', (text) => {
  const words = text.split(' ')
  const { sql, params } = createSearchQuery(words)
  const found = db.prepare(sql).all(...(params as string[]))
  expect(found.map(({ id }) => id)).toEqual(searchAll(words))
  expect(found.length).toBeGreaterThan(50)
})
