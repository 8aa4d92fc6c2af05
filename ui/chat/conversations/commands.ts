// What the buttons, the menu and the shortcuts above the list of chats have in common.
import type { ChatSession } from '#ui/chat/records/chatSession.ts'
import { ThreadListModalData, useModalsStore } from '#ui/state/modals.ts'
import { openRoute } from '#ui/state/routes/navigation.ts'
import { RouteNames } from '#ui/state/routes/routeNames.ts'
import { dispatch } from '#ui/state/store.ts'

export async function openGroupCreation(): Promise<void> {
  await openRoute({ name: RouteNames.HOME_GROUP_CHAT_TAB })
  await dispatch('resetSelectedSessions')
}

/** Those of one group, or without one all. */
export function openThreadsList(group: ChatSession | null = null): void {
  useModalsStore().updateThreadListModalData(new ThreadListModalData(group, true))
}
