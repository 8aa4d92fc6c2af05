// What the buttons, the menu and the shortcuts above the list of chats have in common.
import { ChatAPI } from '#ui/chat/engine/chatApi.ts'
import type { ChatSession } from '#ui/chat/records/chatSession.ts'
import { ThreadListModalData, useModalsStore } from '#ui/state/modals.ts'
import { openRoute } from '#ui/state/routes/navigation.ts'
import { RouteNames } from '#ui/state/routes/routeNames.ts'
import { dispatch } from '#ui/state/store.ts'

export async function openGroupCreation(): Promise<void> {
  await openRoute({ name: RouteNames.HOME_GROUP_CHAT_TAB })
  await dispatch('resetSelectedSessions')
}

/** Opens the list of one group's threads, or without a group that of all threads. */
export function openThreadsList(group: ChatSession | null = null): void {
  useModalsStore().updateThreadListModalData(new ThreadListModalData(group, true))
}

export async function handleAllConversationsClosed(): Promise<void> {
  await dispatch('resetSelectedSessions')
  await dispatch('setLastOpenedChatSession', null)
  await openRoute({ name: RouteNames.NO_ACTIVE_SESSION, params: { sessions: 'chat' } })
}

export async function reSyncEntireChatHistory(): Promise<void> {
  ChatAPI.triggerFullSync()
  await dispatch('threads/hideThreadPanel')
  await handleAllConversationsClosed()
}
