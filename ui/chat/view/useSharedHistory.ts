// When a group becomes shared, its members may read what was written before they joined. It is fetched batch by batch.
import { MessageFetchActionIds } from '#ui/chat/engine/actionIds.ts'
import { ChatAPI } from '#ui/chat/engine/chatApi.ts'
import { ChatEventsInternal, ThreadEventsInternal } from '#ui/chat/engine/emitter.ts'
import { onChatEvent } from '#ui/chat/engine/useChatEvents.ts'
import type { MessageWindow } from '#ui/chat/messages/window/useMessageWindow.ts'
import { DatabaseServiceFactory } from '#ui/storage/databaseServiceFactory.ts'

async function fetchBatch(sessionId: string, isFirstBatch: boolean): Promise<void> {
  const db = DatabaseServiceFactory.get()
  const [joined] = isFirstBatch ? await db.getLastAddedEvent(sessionId) : []
  ChatAPI.messagesFetchMoreForShared(sessionId, joined ?? (await db.getFirst(sessionId))[0])
}

export function useSharedHistory(shown: MessageWindow, sessionId: () => string): void {
  onChatEvent('chat_group_transformed_to_shared', fetchBatch)

  // The threads, too, may have replies that the user couldn't see so far.
  onChatEvent(ChatEventsInternal.TRANSFORMED_SESSION_FETCHED, ({ session }) => {
    if (session.id !== sessionId()) return
    for (const { id, thread_root } of shown.messages.value)
      if (thread_root) void ChatAPI.threadMessagesFetch(id, session.id, 1, MessageFetchActionIds.CHAT)
  })
  onChatEvent(ThreadEventsInternal.MESSAGES_FETCHED, ({ messages, actionId }) => {
    if (actionId === MessageFetchActionIds.CHAT && messages[0]?.session_id === sessionId())
      shown.merge(messages)
  })
}
