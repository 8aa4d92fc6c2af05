// Brings a window to the front of all others, wherever it was.
import { app, type BrowserWindow } from 'electron'

export function focusWindow(window: BrowserWindow | undefined): void {
  if (!window || window.isDestroyed()) return
  if (process.platform === 'darwin') app.show()
  if (window.isMinimized()) window.restore()
  if (!window.isVisible()) window.show()
  app.focus({ steal: true })
  window.moveTop()
  if (process.platform === 'win32') {
    // Lifts the window above those of other applications.
    window.setAlwaysOnTop(true)
    window.setAlwaysOnTop(false)
  }
  window.focus()
}
