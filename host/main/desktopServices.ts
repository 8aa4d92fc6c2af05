// Answers the main window's small requests about the program and its window.
import * as z from 'zod'
import { getAppInfo } from '#host/main/appInfo.ts'
import { focusWindow } from '#host/main/mainWindow.ts'
import { handle } from '#host/main/requests.ts'
import { state } from '#host/main/state.ts'
import { fullBridge } from '#host/main/windows.ts'
import type { Settings } from '#host/services/settings.ts'

export function registerDesktopServices(settings: Settings, qelmServer: string | undefined): void {
  handle('getAppInfo', { from: fullBridge, args: [] }, getAppInfo)
  handle('getCustomQelmServerHost', { from: ['main'], args: [] }, () => qelmServer ?? null)

  handle('focusMainWindow', { from: ['main'], args: [] }, () => {
    if (state.mainWindow) focusWindow(state.mainWindow)
  })
  handle('toggleMaximize', { from: ['main'], args: [] }, () => {
    if (state.mainWindow?.isMaximized()) state.mainWindow.unmaximize()
    else state.mainWindow?.maximize()
  })

  handle('setLanguage', { from: ['main'], args: [z.string()] }, ([language]) =>
    settings.set('preferences.language', language),
  )
  handle('notifyAuthStateChanged', { from: ['main'], args: [z.boolean()] }, ([loggedIn]) => {
    state.isUserLoggedIn = loggedIn
  })
}
