// The server that lets assistants on this computer read chats, calls and meetings: each user switches it on for themselves.
import { parseRecord } from '#ui/foundation/checks.ts'
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { logger } from '#ui/foundation/logger.ts'
import { pageStorage } from '#ui/foundation/pageStorage.ts'
import { session } from '#ui/state/session/session.ts'
import { store } from '#ui/state/store.ts'

/** One setting for all users of the profile. */
const MCP_AUTH_STORAGE_KEY = 'mcp-auth-enabled'

const storageKey = () => `preferences-mcp-${session.currentUserId}`

export const isMcpServerWanted = (): boolean =>
  parseRecord(pageStorage.getItem(storageKey()))?.enabled === true

export function storeMcpServerWish(enabled: boolean): void {
  pageStorage.setItem(storageKey(), JSON.stringify({ enabled }))
}

/** Assistants must prove who they are, unless the user has switched that off. */
export const isMcpAuthWanted = (): boolean => pageStorage.getItem(MCP_AUTH_STORAGE_KEY) !== 'false'

export function storeMcpAuthWish(enabled: boolean): void {
  pageStorage.setItem(MCP_AUTH_STORAGE_KEY, JSON.stringify(enabled))
}

/** The colleagues by their chat ids. The server needs them to name people and to find chats by names. */
const buildContactsMap = () =>
  Object.fromEntries(
    (store.state.contacts?.array ?? [])
      .filter(({ user_id }) => user_id)
      .map(({ user_id, name, extension }) => [user_id, { name, extension }]),
  )

const noteFailure = (error: unknown) =>
  logger.app.warn('The server for assistants did not answer', { error: String(error) })

/**
 * Counts starts and stops. A start takes two steps: it ends after the first if a stop or another start has come in
 * between.
 */
let wishes = 0

/** The host reports by `onMcpServerStatus` whether the server has started. */
export async function startMcpServer(): Promise<void> {
  const own = ++wishes
  try {
    await desktopAPI?.mcpSetAuthEnabled(isMcpAuthWanted())
    if (own !== wishes) return
    await desktopAPI?.enableMcpServer(`${session.currentUserId}.db`, buildContactsMap())
  } catch (error) {
    if (own === wishes) throw error
  }
}

/** Stops the server, also where this page has started none: one from before a reload of the page may still run. */
export async function stopMcpServer(): Promise<void> {
  wishes++
  try {
    await desktopAPI?.disableMcpServer()
  } catch (error) {
    noteFailure(error)
  }
}

/** Tells the server about new colleagues and changed names, since it keeps the list that it was given last. */
export async function updateMcpContacts(): Promise<void> {
  try {
    if (isMcpServerWanted()) await desktopAPI?.updateMcpContacts(buildContactsMap())
  } catch (error) {
    noteFailure(error)
  }
}

/** Called once the contacts are known, since the server needs them. */
export const startMcpServerIfEnabled = (): Promise<void> =>
  isMcpServerWanted() ? startMcpServer().catch(noteFailure) : stopMcpServer()
