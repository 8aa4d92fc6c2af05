// Tells the main window what happens to the machine: sleep, lock, and the change between light and dark.
import { nativeTheme, powerMonitor } from 'electron'
import { trayManager } from '#host/customWindows/tray/tray.ts'
import { pushToMain } from '#host/main/windows.ts'

export function watchSystem(): void {
  powerMonitor.on('suspend', () => pushToMain('onSystemSuspend'))
  powerMonitor.on('resume', () => pushToMain('onSystemResume'))
  powerMonitor.on('lock-screen', () => pushToMain('onLockScreen'))
  powerMonitor.on('unlock-screen', () => pushToMain('onUnlockScreen'))
  nativeTheme.on('updated', () => {
    trayManager.updateTrayMenu()
    pushToMain('onThemeUpdated', nativeTheme.shouldUseDarkColors ? 'Dark' : 'Light')
  })
}
