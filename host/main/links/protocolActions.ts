// Hands what a link from outside asks for to the main window's page: at once when it listens, otherwise when it asks.
import { app } from 'electron'
import { handle } from '#host/main/requests.ts'
import { state } from '#host/main/state.ts'
import { pushToMain } from '#host/main/windows/windows.ts'
import { parseProtocolUrl, SUPPORTED_PROTOCOLS } from '#host/main/links/deepLinks.ts'
import type { ProtocolAction } from '#host/types/app.ts'

export function handleProtocolUrl(url: string | undefined): ProtocolAction | undefined {
  const action = url === undefined ? undefined : parseProtocolUrl(url)
  if (!action) return undefined
  if (state.isPageReady) {
    // The page gets the new number at once, so an older one must not go on waiting: it would be dialled at some later
    // sign-in.
    if (action.type === 'dial') state.pendingProtocolAction = undefined
    pushToMain('onProtocolAction', action)
  } else state.pendingProtocolAction = action
  return action
}

export function setupProtocolActions(): void {
  handle('getPendingProtocolAction', { from: ['main'], args: [] }, () => {
    const action = state.pendingProtocolAction ?? null
    // The page asks after every sign-in, and would dial again.
    state.pendingProtocolAction = undefined
    return action
  })
}

/**
 * Makes the program the one for its links, after an installation or an update. A user who then gives calls to another
 * program keeps that choice: Windows keeps it by itself, elsewhere an update would take it back.
 */
export function registerProtocols({ isFirstVersion }: { isFirstVersion: boolean }): void {
  if (!app.isPackaged || !(isFirstVersion || process.platform === 'win32')) return
  for (const scheme of SUPPORTED_PROTOCOLS) app.setAsDefaultProtocolClient(scheme)
}
