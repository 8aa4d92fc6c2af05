// Conversations that the user opens from the tray, and threads that are read there.
import type { Thread } from '#host/types/people.ts'
import type { UnreadChatSession, UnreadSmsSession } from '#host/types/tray.ts'
import { logger } from '#ui/foundation/logger.ts'
import { dispatch } from '#ui/state/store.ts'
import { engine } from '#ui/state/engines/engines.ts'
import { DatabaseServiceFactory } from '#ui/storage/databaseServiceFactory.ts'

export function openSession(session: UnreadChatSession | UnreadSmsSession): void {
  if (session.type === 'sms') engine('sms').selectConversation(session.id)
  else if (session.type === 'group_chat') void dispatch('selectSession', session.session_id)
  // Without an extension, the colleague is no longer in the directory.
  else if (session.extension) void dispatch('selectExtension', { extension: session.extension })
  else void dispatch('selectArchived', session.user_id)
}

export async function markThreadsAsRead(): Promise<void> {
  const threads = await DatabaseServiceFactory.get().getAll()
  const outcomes = await Promise.allSettled(threads.filter(({ unread }) => unread !== 0).map(markAsRead))
  for (const outcome of outcomes)
    if (outcome.status === 'rejected')
      logger.chat.error('A thread could not be marked as read', { error: String(outcome.reason) })
}

async function markAsRead({ id }: Pick<Thread, 'id'>): Promise<void> {
  const [latest] = await DatabaseServiceFactory.get().getFromThread(id, 1)
  if (latest) await engine('chat').messageSendSeen(latest, false, id)
}
