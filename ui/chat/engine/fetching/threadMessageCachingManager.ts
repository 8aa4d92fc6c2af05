// Adds to a page of a session the newest reply of each thread in it. The page is held back until it has them: rows that
// grow later would move what the user reads.
import { MessageFetchActionIds } from '#ui/chat/engine/actionIds.ts'
import { emitter, ThreadEventsInternal } from '#ui/chat/engine/emitter.ts'
import { askForThreadPage } from '#ui/chat/engine/fetching/threadPages.ts'
import { inTurn } from '#ui/chat/engine/turns.ts'
import type { Message } from '#ui/chat/records/message.ts'
import { currentLink } from '#ui/session/link/link.ts'
import type { IDatabaseService } from '#ui/storage/databaseService.ts'

/** A page waits no longer than this for the server, in milliseconds. */
const HOLD_TIMEOUT = 2000

/** The page, newest first, with each stored preview before its root; and the roots that have none. */
async function addStoredPreviews(
  db: IDatabaseService,
  page: Message[],
): Promise<{ rows: Message[]; bare: Message[] }> {
  const previews = await Promise.all(
    page.map(async (message) => (message.thread_root ? db.getFromThread(message.id, 1) : [])),
  )
  return {
    rows: page.flatMap((message, at) => [...(previews[at] ?? []), message]),
    bare: page.filter((message, at) => message.thread_root && !previews[at]?.length),
  }
}

/** Asks for the newest reply of each thread. Resolves when the answers are stored, or when they take too long. */
function threadMessagesFetchForCache(roots: Message[]): Promise<void> {
  const missing = new Set(roots.map(({ id }) => id))
  return new Promise((resolve) => {
    const release = () => {
      clearTimeout(timer)
      stopListening()
      resolve()
    }
    const timer = setTimeout(release, HOLD_TIMEOUT)
    const stopListening = emitter.on(ThreadEventsInternal.MESSAGES_FETCHED, ({ threadId }) => {
      if (missing.delete(threadId) && missing.size === 0) release()
    })
    for (const { id: threadId, session_id: sessionId } of roots)
      askForThreadPage({
        actionId: `${MessageFetchActionIds.FETCH_FOR_CACHE}_${threadId}`,
        sessionId,
        threadId,
        count: 1,
      })
  })
}

/**
 * Hands the page on with its previews: in this turn where the local store has them, else in a later one.
 * @param refresh gives the page again with what has arrived while it was held
 */
async function cacheSessionChatMessages(
  db: IDatabaseService,
  page: Message[],
  release: (rows: Message[]) => void,
  refresh: () => Promise<Message[]> = () => Promise.resolve(page),
): Promise<void> {
  const { rows, bare } = await addStoredPreviews(db, page)
  if (bare.length === 0 || page.length === 1) {
    release(rows)
    return
  }
  const link = currentLink()
  void threadMessagesFetchForCache(bare).then(() => {
    // Nobody waits for this page on a later link.
    if (link !== currentLink()) return
    void inTurn('a page that was held', async (current) => {
      if (current === db) release((await addStoredPreviews(db, await refresh())).rows)
    })
  })
}

/** Adds stored previews to the stretches around a jump's target, which wait for no server. */
const completeSegment = async (db: IDatabaseService, page: Message[]): Promise<Message[]> =>
  (await addStoredPreviews(db, page)).rows

export const ThreadMessageCachingManager = { cacheSessionChatMessages, completeSegment }
