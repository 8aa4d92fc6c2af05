// The server that lets assistants on this computer read chats, calls and meetings: each user switches it on for themselves.
import { parseRecord } from '#ui/foundation/checks.ts'
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { logger } from '#ui/foundation/logger.ts'
import { pageStorage } from '#ui/foundation/pageStorage.ts'
import { session } from '#ui/state/session/session.ts'
import { store } from '#ui/state/store.ts'

/** For every user of the profile. */
const MCP_AUTH_STORAGE_KEY = 'mcp-auth-enabled'

const storageKey = () => `preferences-mcp-${session.currentUserId}`

export const isMcpServerWanted = (): boolean =>
  parseRecord(pageStorage.getItem(storageKey()))?.enabled === true

export function storeMcpServerWish(enabled: boolean): void {
  pageStorage.setItem(storageKey(), JSON.stringify({ enabled }))
}

/** Whoever asks must prove who they are, unless the user has said otherwise. */
export const isMcpAuthWanted = (): boolean => pageStorage.getItem(MCP_AUTH_STORAGE_KEY) !== 'false'

export function storeMcpAuthWish(enabled: boolean): void {
  pageStorage.setItem(MCP_AUTH_STORAGE_KEY, JSON.stringify(enabled))
}

/** By their chat ids: the server names people, and finds chats by names. */
const buildContactsMap = () =>
  Object.fromEntries(
    (store.state.contacts?.array ?? [])
      .filter(({ user_id }) => user_id)
      .map(({ user_id, name, extension }) => [user_id, { name, extension }]),
  )

const noteFailure = (error: unknown) =>
  logger.app.warn('The server for assistants did not answer', { error: String(error) })

/** A start takes two steps. Where a stop or another start comes in between, it has been overtaken and ends. */
let wishes = 0

/** How it went is pushed to the page. */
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

/** Also where it may run for nobody: a page that was loaded anew has signed nobody out. */
export async function stopMcpServer(): Promise<void> {
  wishes++
  try {
    await desktopAPI?.disableMcpServer()
  } catch (error) {
    noteFailure(error)
  }
}

/** A colleague may have come, or have another name. The host keeps to those that it was started with. */
export async function updateMcpContacts(): Promise<void> {
  try {
    if (isMcpServerWanted()) await desktopAPI?.updateMcpContacts(buildContactsMap())
  } catch (error) {
    noteFailure(error)
  }
}

/** Once the contacts are known. */
export const startMcpServerIfEnabled = (): Promise<void> =>
  isMcpServerWanted() ? startMcpServer().catch(noteFailure) : stopMcpServer()
