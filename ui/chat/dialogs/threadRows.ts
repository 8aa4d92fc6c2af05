// The threads that their dialog lists, each with its latest reply.
import type { Message } from '#ui/chat/records/message.ts'
import type { Thread } from '#ui/chat/records/thread.ts'
import type { ThreadListModalData } from '#ui/state/modals.ts'
import type { IDatabaseService } from '#ui/storage/databaseService.ts'

export interface ThreadRow {
  thread: Thread
  latest: Message | undefined
}

/** Reads the rows, the newest reply first. Threads without a reply come last. */
export async function readThreadRows(
  listed: ThreadListModalData,
  db: IDatabaseService,
): Promise<ThreadRow[]> {
  const threads = await listed.getThreads()
  if (threads.length === 0) return []
  const replies = await db.getLastThreadsMessages().catch(() => [])
  const latest = new Map(replies.map((reply) => [reply.thread_id, reply]))
  const timeOf = (row: ThreadRow) => row.latest?.timestamp ?? 0n
  return threads
    .map((thread) => ({ thread, latest: latest.get(thread.id) }))
    .sort((a, b) => Number(timeOf(b) - timeOf(a)))
}
