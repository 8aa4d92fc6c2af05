// The window that shows the log entries of all pages as they come.
import { BrowserWindow } from 'electron'
import { join } from 'node:path'
import { focusWindow } from '#host/main/focusWindow.ts'
import { pageAddress } from '#host/main/pages.ts'
import { appIcon } from '#host/main/resources.ts'
import { push, setRole, windowOf } from '#host/main/windows.ts'
import { log } from '#host/services/log/log.ts'
import { subscribeToLogEntries } from '#host/services/log/logService.ts'

export function openLogViewerWindow(): void {
  const open = windowOf('logViewer')
  if (open) {
    focusWindow(open)
    return
  }
  const window = new BrowserWindow({
    width: 1000,
    height: 700,
    minWidth: 500,
    minHeight: 300,
    autoHideMenuBar: true,
    icon: appIcon,
    ...(process.platform === 'darwin'
      ? { titleBarStyle: 'hidden', trafficLightPosition: { x: 18, y: 10 } }
      : {}),
    webPreferences: {
      preload: join(import.meta.dirname, 'bridge/desktop.cjs'),
      contextIsolation: true,
      sandbox: true,
      nodeIntegration: false,
      backgroundThrottling: false,
    },
  })
  setRole(window, 'logViewer')
  window.once(
    'closed',
    subscribeToLogEntries((entry) => push(window, 'onLogEntryStreamed', entry)),
  )
  window.loadURL(pageAddress('/log-viewer.html')).catch((error: unknown) => {
    if (!window.isDestroyed()) log.error('The log viewer did not open:', error)
  })
}
