// A closed chat comes back to the list when something new is written in it, whichever screen is open.
import { onChatEvent } from '#ui/chat/engine/useChatEvents.ts'
import { readClosedChats } from '#ui/state/root/closedChats.ts'
import { dispatch, store } from '#ui/state/store.ts'

function reopen(sessionIds: readonly string[]): void {
  const closed = new Set(readClosedChats(store.state.currentUser.user_id))
  for (const id of sessionIds) if (closed.has(id)) void dispatch('removeFromClosedChats', id)
}

export function useChatReopening(): void {
  onChatEvent('chat_message_received', ({ session_id }) => reopen([session_id]))
  onChatEvent('sessions_with_new_messages', (sessions) => reopen(sessions.map(({ id }) => id)))
}
