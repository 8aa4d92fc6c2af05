// The window that shows the log entries of all pages as they come.
import { focusWindow } from '#host/main/windows/focusWindow.ts'
import { slimTitleBar } from '#host/main/windows/macTitleBar.ts'
import { createPageWindow, loadPage } from '#host/main/windows/pageWindow.ts'
import { push, windowOf } from '#host/main/windows/windows.ts'
import { subscribeToLogEntries } from '#host/services/log/logService.ts'

export function openLogViewerWindow(): void {
  const open = windowOf('logViewer')
  if (open) {
    focusWindow(open)
    return
  }
  const window = createPageWindow('logViewer', {
    width: 1000,
    height: 700,
    minWidth: 500,
    minHeight: 300,
    ...slimTitleBar,
    webPreferences: { backgroundThrottling: false },
  })
  window.once(
    'closed',
    subscribeToLogEntries((entry) => push(window, 'onLogEntryStreamed', entry)),
  )
  loadPage(window, '/log-viewer.html')
}
