// What lives as long as the main window and shows what its page tells: tray, badge, toasts and call stack.
import type { BrowserWindow } from 'electron'
import { callStack } from '#host/customWindows/callStack/callStack.ts'
import { TaskbarBadge } from '#host/customWindows/taskbarBadge.ts'
import { toasts } from '#host/customWindows/toasts.ts'
import { trayManager } from '#host/customWindows/tray/tray.ts'
import { state } from '#host/main/state.ts'

/** The time in which a user who comes with a token is signed in and gets the first screen. */
const SIGN_IN_MS = 5000

export function attachCompanions(mainWindow: BrowserWindow): void {
  trayManager.setWindow(mainWindow)
  if (process.platform === 'win32') state.taskbarBadge = new TaskbarBadge(mainWindow)
  callStack.setAnchorWindow(mainWindow)
  // The call stack's page waits: the two pages would load against each other, and the user waits for the main one.
  mainWindow.once('ready-to-show', () => {
    setTimeout(() => {
      if (!mainWindow.isDestroyed()) callStack.precreateWindow()
    }, SIGN_IN_MS)
  })

  // A page that is loaded anew, or has ended, takes its calls and its user with it.
  const forgetPage = () => {
    callStack.forgetCalls()
    // The toast of a ringing call has no time-out, and nobody is left to close it.
    toasts.closeAll()
    trayManager.updateTrayMenu({ userLoggedOut: true })
  }
  mainWindow.webContents.on('did-navigate', forgetPage)
  mainWindow.webContents.on('render-process-gone', forgetPage)
  // Without the main window, the call stack and the toasts would keep the program alive.
  mainWindow.once('closed', () => {
    callStack.closeCallStack()
    toasts.closeAll()
    state.taskbarBadge = undefined
  })
}
