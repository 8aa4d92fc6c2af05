// Reads the stretches around a message from the local store, for a chat or for a thread.
import type { Place } from '#ui/chat/composer/drafts.ts'
import { MSG_COUNT } from '#ui/chat/engine/actionIds.ts'
import { database } from '#ui/chat/engine/chatDatabase.ts'
import { ThreadMessageCachingManager } from '#ui/chat/engine/fetching/threadMessageCachingManager.ts'
import type { Message } from '#ui/chat/records/message.ts'

export const readBefore = ({ session_id, thread_id }: Place, id: string): Promise<Message[]> =>
  thread_id
    ? database().getFromThread(thread_id, MSG_COUNT, id)
    : database().getBefore(session_id, MSG_COUNT, id)

export const readAfter = ({ session_id, thread_id }: Place, id: string): Promise<Message[]> =>
  thread_id
    ? database().getAfterFromThread(thread_id, MSG_COUNT, id)
    : database().getAfter(session_id, MSG_COUNT, id)

/** Adds to a page the newest reply of each thread that starts in it. */
export const withStoredPreviews = (page: Message[]): Promise<Message[]> =>
  ThreadMessageCachingManager.completeSegment(database(), page)
