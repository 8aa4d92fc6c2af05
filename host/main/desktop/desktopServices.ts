// Answers the pages' small requests about the program, its main window and the desktop.
import { session, systemPreferences } from 'electron'
import * as z from 'zod'
import { oscViewManager } from '#host/customWindows/portal.ts'
import { trayManager } from '#host/customWindows/tray/tray.ts'
import { getAppInfo } from '#host/main/appInfo.ts'
import { closeAllChildWindows } from '#host/main/windows/childWindows.ts'
import { focusWindow } from '#host/main/windows/focusWindow.ts'
import { getLaunchOnStartup, setLaunchOnStartup } from '#host/main/desktop/launchAtLogin.ts'
import { rebuildContextMenu, rebuildMenu } from '#host/main/desktop/menus.ts'
import { handle } from '#host/main/requests.ts'
import { getScreenSources } from '#host/main/desktop/screenSources.ts'
import { state } from '#host/main/state.ts'
import { fullBridge } from '#host/main/windows/windows.ts'
import type { Settings } from '#host/services/settings.ts'
import { changeLanguage } from '#host/services/i18n.ts'

export function registerDesktopServices(settings: Settings, qelmServer: string | undefined): void {
  handle('getAppInfo', { from: fullBridge, args: [] }, getAppInfo)
  handle('getCustomQelmServerHost', { from: ['main'], args: [] }, () => qelmServer ?? null)
  handle('getScreenSources', { from: ['main'], args: [] }, getScreenSources)
  handle('getMicrophoneAccessStatus', { from: ['main'], args: [] }, () =>
    process.platform === 'darwin' ? systemPreferences.getMediaAccessStatus('microphone') : 'granted',
  )
  handle('getLaunchOnStartup', { from: ['main'], args: [] }, getLaunchOnStartup)
  handle('setLaunchOnStartup', { from: ['main'], args: [z.boolean()], lenient: true }, ([on]) =>
    setLaunchOnStartup(on),
  )

  handle('focusMainWindow', { from: fullBridge, args: [] }, () => focusWindow(state.mainWindow))
  handle('toggleMaximize', { from: ['main'], args: [] }, () => {
    if (state.mainWindow?.isMaximized()) state.mainWindow.unmaximize()
    else state.mainWindow?.maximize()
  })
  handle('closeChildWindows', { from: ['main'], args: [z.boolean().optional()] }, () => {
    oscViewManager.closeWindow()
    closeAllChildWindows()
  })
  handle('forgetSignOns', { from: ['main'], args: [] }, async () => {
    closeAllChildWindows()
    await Promise.all([
      oscViewManager.forgetUser(),
      // Only the cookies go, since the program's own storage lies in the same session.
      session.defaultSession.clearStorageData({ storages: ['cookies'] }),
    ])
  })

  handle('setLanguage', { from: ['main'], args: [z.string()] }, ([language]) => {
    changeLanguage(language)
    settings.set('preferences.language', language)
    rebuildMenu(settings)
    rebuildContextMenu()
    trayManager.updateTrayMenu()
  })
  handle('notifyAuthStateChanged', { from: ['main'], args: [z.boolean()], lenient: true }, ([loggedIn]) => {
    if (loggedIn === state.isUserLoggedIn) return
    state.isUserLoggedIn = loggedIn
    rebuildMenu(settings)
  })
}
