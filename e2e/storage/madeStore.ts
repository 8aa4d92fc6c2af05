// Makes a message store of any size, and always the same one for the same seed: years of talk in conversations of very
// different length. Tables are filled before they get their indexes, so a million messages take seconds.
import { rmSync } from 'node:fs'
import { DatabaseSync } from 'node:sqlite'
import { indexesOn, partialIndexes } from '#ui/storage/schema/indexes.ts'
import { chatTables, ftsTriggers, otherTables } from '#ui/storage/schema/schema.ts'

const SCHEMA_VERSION = 3
const YEARS = 3
const NANOSECONDS_A_YEAR = 365n * 24n * 3600n * 1_000_000_000n
const END = 1_780_000_000_000_000_000n

/** Words to search for: in every fifth message, in one of fifty thousand, and two that often stand together. */
export const words = { common: 'harbour', rare: 'zephyr', phrase: 'copper lantern' }

export interface MadeStore {
  /** Gives the id of a conversation by its place when sorted by length, the longest first. */
  conversation: (index: number) => string
}

export function makeStore(
  path: string,
  { messages = 1_000_000, conversations = 2000, seed = 1 } = {},
): MadeStore {
  for (const part of ['', '-wal', '-shm']) rmSync(path + part, { force: true })
  const db = new DatabaseSync(path)
  db.exec('PRAGMA journal_mode = OFF; PRAGMA synchronous = OFF; PRAGMA cache_size = -400000')
  for (const statement of [...chatTables, ...otherTables]) db.exec(statement)
  const random = randomNumbers(seed)
  const conversation = (index: number) => `conversation-${index}`
  db.exec('BEGIN')
  addSessions(
    db,
    Array.from({ length: conversations }, (_, index) => conversation(index)),
  )
  addMessages(db, messages, random, () => conversation(Math.floor(random() ** 3 * conversations)))
  db.exec("INSERT INTO settings VALUES ('fts_rebuild_messages_fts', '1'); COMMIT")
  for (const statement of [...indexesOn, ...partialIndexes]) db.exec(statement)
  db.exec("INSERT INTO messages_fts (messages_fts) VALUES ('rebuild')")
  for (const { sql } of ftsTriggers) db.exec(sql)
  db.exec(`PRAGMA user_version = ${SCHEMA_VERSION}`)
  db.close()
  return { conversation }
}

function addSessions(db: DatabaseSync, ids: string[]): void {
  const insert = db.prepare(`INSERT INTO sessions (id, type, unread_count, participant_count, active, muted,
    pinned_timestamp, group_type, remote, manual_unread) VALUES (?, 'chat', 0, 2, 1, 0, '0', 0, ?, 0)`)
  for (const id of ids) insert.run(id, `user-${id}`)
}

function addMessages(db: DatabaseSync, count: number, random: () => number, pick: () => string): void {
  const insert = db.prepare(
    `INSERT INTO messages VALUES (?, ?, ?, ?, ?, 'seen', ?, 0, 0, '0', 0, 0, 0, '', '', ?)`,
  )
  const step = (BigInt(YEARS) * NANOSECONDS_A_YEAR) / BigInt(count)
  const talk = makeTalk(random)
  for (let index = 0; index < count; index++) {
    const timestamp = END - step * BigInt(count - index) + BigInt(Math.floor(random() * 1_000_000))
    const isFile = index % 30 === 7
    const body = isFile
      ? `{"id":"${index}","name":"${talk.word()} ${talk.word()}.pdf","size":${index},"type":"pdf"}`
      : talk.sentence()
    const thread = index % 40 === 5 ? `thread-${index % 1000}` : ''
    const type = isFile ? 'file' : 'text'
    insert.run(`m-${index}`, pick(), body, String(timestamp), type, `user-${index % 300}`, thread)
  }
}

/** Makes sentences of invented words. As in any language, a few words are in most sentences, and most words in few. */
function makeTalk(random: () => number) {
  const syllables = [
    'ka',
    'lo',
    'mi',
    'ter',
    'van',
    'dor',
    'sel',
    'pri',
    'non',
    'gra',
    'bel',
    'tis',
    'qu',
    'fen',
  ]
  const syllable = () => syllables[Math.floor(random() * syllables.length)] ?? ''
  const vocabulary = Array.from({ length: 6000 }, (_, index) =>
    Array.from({ length: 2 + (index % 3) }, syllable).join(''),
  )
  const word = () => vocabulary[Math.floor(vocabulary.length ** random()) - 1] ?? ''
  return {
    word,
    sentence(): string {
      const sentence = Array.from({ length: 3 + Math.floor(random() * 15) }, word)
      const chance = random()
      if (chance < 0.2) sentence.splice(1, 0, words.common)
      else if (chance < 0.21) sentence.push(words.phrase)
      else if (chance < 0.21002) sentence.push(words.rare)
      return sentence.join(' ')
    },
  }
}

/** Returns a function that gives numbers from 0 up to 1, always the same ones for the same seed. */
function randomNumbers(seed: number): () => number {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}
