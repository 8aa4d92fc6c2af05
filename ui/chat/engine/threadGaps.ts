// A thread's record can mark one gap in its stored replies: the one right below the newest
// `numOfNewMessagesSinceLogin` + 1. A gap that nobody has filled yet must be gone before that count loses its meaning.
import type { Thread } from '#ui/chat/records/thread.ts'
import type { IDatabaseService } from '#ui/storage/databaseService.ts'

/** Leaves one unbroken run. What lay below the gap is fetched again when the user scrolls up to it. */
export async function forgetRepliesBelowGap(db: IDatabaseService, thread: Thread): Promise<void> {
  if (!thread.hasNewMessagesSinceLastSync) return
  const above = await db.getFromThread(thread.id, thread.numOfNewMessagesSinceLogin + 1)
  const lowest = above.at(-1)
  if (lowest) await db.clearFromThread(thread.id, lowest.timestamp)
}
