// Starts the server that lets a local assistant read chats and calls, for users who have switched it on.
import { parseRecord } from '#ui/foundation/checks.ts'
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { store } from '#ui/state/store.ts'
import { session } from '#ui/state/session/session.ts'

/** Once the contacts are known. */
export function startMcpServerIfEnabled(): void {
  const preference = parseRecord(localStorage.getItem(`preferences-mcp-${session.currentUserId}`) ?? '')
  if (!desktopAPI || preference?.enabled !== true) return
  const contacts = (store.state.contacts?.array ?? [])
    .filter(({ user_id }) => user_id)
    .map(({ user_id, name, extension }) => [user_id, { name, extension }] as const)
  void desktopAPI.enableMcpServer(`${session.currentUserId}.db`, Object.fromEntries(contacts))
  // Whoever asks must prove who they are, unless the user has said otherwise.
  void desktopAPI.mcpSetAuthEnabled(localStorage.getItem('mcp-auth-enabled') !== 'false')
}
