// Tells the server that the user has read everything.
import { ChatAPI } from '#ui/chat/engine/chatApi.ts'
import { markAsRead } from '#ui/chat/menus/conversationEntries.ts'
import { store } from '#ui/state/store.ts'
import { DatabaseServiceFactory } from '#ui/storage/databaseServiceFactory.ts'

export async function markAllChatsAsRead(): Promise<void> {
  const sessions = new Set([
    ...store.getters['chat/unreadSessions'],
    ...store.getters['chat/unreadMarkedSessions'],
  ])
  await Promise.all([...sessions].map(markAsRead))
}

export async function markAllThreadsAsRead(): Promise<void> {
  const threads = await store.getters['threads/getThreadsUnreadMessages']()
  await Promise.all(
    threads.map(async ({ id }) => {
      const [newest] = await DatabaseServiceFactory.get().getFromThread(id, 1)
      await ChatAPI.messageSendSeen(newest, false, id)
    }),
  )
}
