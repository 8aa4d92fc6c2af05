// Turns the synchronisation's zip file into checked records, in slices that the page can take without a pause.
import { strFromU8, unzipSync } from 'fflate'
import type {
  MessageRecord,
  ServerSession,
  ServerThread,
  SyncedSession,
  Timestamp,
} from '#ui/chat/chat.wire.ts'
import { JSONParser } from '#ui/chat/records/jsonParser.ts'
import {
  idsOf,
  isMessageRecord,
  isSessionRecord,
  isThreadRecord,
  recordsOf,
} from '#ui/chat/records/serverRecords.ts'
import { isRecord } from '#ui/foundation/checks.ts'
import { withoutPiledAccentsInJson } from '#ui/foundation/texts/piledAccents.ts'

const MESSAGES_IN_SLICE = 500
const SESSIONS_IN_SLICE = 100

/** Messages of others, whose senders may not know yet that they have arrived. */
type Arrivals = { id: string; timestamp: Timestamp }[]

/** A session without its messages, but for the newest. */
export interface SessionChange {
  session: ServerSession
  arrivals: Arrivals
  /** `arrivals` holds only those after the session's last delivered message. */
  isCut: boolean
  threads: { thread: ServerThread; arrivals: Arrivals }[]
  deletedThreads: string[]
  deletedMessages: string[]
  /** The time of its newest message, be it deleted or in a thread. */
  newest: bigint
}

/**
 * A part of the file; the kinds come in this order. Messages are those of sessions and of threads, as the bytes of a
 * JSON list: sent as records, they would stay in memory with their event until a full garbage collection, and make
 * every collection long.
 */
export type SyncSlice =
  | { sessions: SessionChange[] }
  | { deletedSessions: string[] }
  | { messages: Uint8Array<ArrayBuffer> }

const ZipExtractor = {
  /** The text of the archive's first entry. */
  extract(zipBytes: Uint8Array): string {
    let entries = 0
    const [first] = Object.values(unzipSync(zipBytes, { filter: () => entries++ === 0 }))
    if (!first) throw new Error('The archive is empty')
    return withoutPiledAccentsInJson(strFromU8(first))
  },
}

type SyncedThread = NonNullable<SyncedSession['threads']>[number]

const isSyncedThread = (value: unknown): value is SyncedThread =>
  isRecord(value) && isThreadRecord(value.thread)

const arrivalsOf = (messages: MessageRecord[], userId: string): Arrivals =>
  messages
    .filter(({ type, body }) => type !== 'event' && body.from !== userId)
    .map(({ id, timestamp }) => ({ id, timestamp }))

const newestOf = (messages: MessageRecord[]): bigint =>
  messages
    .map(({ timestamp }) => BigInt(timestamp))
    .reduce((latest, time) => (time > latest ? time : latest), 0n)

function readSession(
  synced: SyncedSession,
  userId: string,
): { change: SessionChange; messages: MessageRecord[] } {
  const { messages: given, threads: givenThreads, deleted_threads, deleted_messages, ...session } = synced
  const main = recordsOf(given, isMessageRecord)
  const threads = recordsOf(givenThreads, isSyncedThread).map(({ thread, messages }) => ({
    thread,
    replies: recordsOf(messages, isMessageRecord).map((reply) => ({ ...reply, thread_id: thread.id })),
  }))
  const messages = main.concat(threads.flatMap(({ replies }) => replies))
  const delivered = main.findIndex(({ id }) => id === session.last_delivered_msg_id)
  const deleted = messages.filter(({ body }) => body.deleted).map(({ id }) => id)
  const change = {
    session: { ...session, message: main.findLast(({ body }) => !body.deleted) ?? null },
    arrivals: arrivalsOf(main.slice(delivered + 1), userId),
    isCut: delivered >= 0,
    threads: threads.map(({ thread, replies }) => ({ thread, arrivals: arrivalsOf(replies, userId) })),
    deletedThreads: idsOf(deleted_threads),
    deletedMessages: [...idsOf(deleted_messages), ...deleted],
    newest: newestOf(messages),
  }
  return { change, messages: messages.filter(({ body }) => !body.deleted) }
}

export function* readSyncFile(zipBytes: Uint8Array, userId: string): Generator<SyncSlice, undefined> {
  const document = JSONParser.parseSessions(ZipExtractor.extract(zipBytes))
  const read = (recordsOf(document.sessions, isSessionRecord) as SyncedSession[]).map((session) =>
    readSession(session, userId),
  )
  for (let at = 0; at < read.length; at += SESSIONS_IN_SLICE)
    yield { sessions: read.slice(at, at + SESSIONS_IN_SLICE).map(({ change }) => change) }
  yield { deletedSessions: idsOf(document.deleted_sessions) }
  const messages = read.flatMap((entry) => entry.messages)
  for (let at = 0; at < messages.length; at += MESSAGES_IN_SLICE)
    yield { messages: new TextEncoder().encode(JSON.stringify(messages.slice(at, at + MESSAGES_IN_SLICE))) }
}
