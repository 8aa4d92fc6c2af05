// Keeps what is unread in threads the same in the local store and in the `threads` module.
import { emitter, ThreadEventsInternal } from '#ui/chat/engine/emitter.ts'
import { Thread } from '#ui/chat/records/thread.ts'
import { commit, dispatch, store } from '#ui/state/store.ts'
import type { IDatabaseService } from '#ui/storage/databaseService.ts'

/** The total is added up anew each time, so that nothing can be counted twice. */
async function recountThreads(db: IDatabaseService): Promise<void> {
  commit('threads/SET_TOTAL_UNREAD_COUNT', await db.getTotalUnreadCount())
}

/** Stores the thread, and brings the `threads` module up to it. */
export async function saveThread(db: IDatabaseService, thread: Thread): Promise<void> {
  await db.updateSingle(thread)
  await dispatch('threads/updateSessionThreadsUnreadCount', [thread])
  if (store.state.threads.selectedThread?.id === thread.id)
    await dispatch('threads/updateSelectedThread', new Thread(thread))
  await recountThreads(db)
}

/** The user has read the thread, but for `left` replies. */
export async function clearThreadUnreadAndEmitClearEvent(
  db: IDatabaseService,
  threadId: string,
  left = 0,
): Promise<void> {
  const thread = await db.getThreadById(threadId)
  if (!thread || thread.unread === left) return
  const count = thread.unread - left
  thread.unread = left
  await saveThread(db, thread)
  if (count > 0)
    emitter.emit(ThreadEventsInternal.CLEAR_UNREAD, { threadId, sessionId: thread.session_id, count })
}
