// Tells the main window what happens to the machine: sleep, lock, and the change between light and dark.
import { nativeTheme, powerMonitor } from 'electron'
import { trayManager } from '#host/customWindows/tray/tray.ts'
import { state } from '#host/main/state.ts'
import { pushToMain } from '#host/main/windows/windows.ts'

/** A shutdown that has not ended the program after this time was refused. */
const SYSTEM_END_MS = 60_000

export function watchSystem(): void {
  powerMonitor.on('shutdown', () => {
    state.isSystemEnding = true
    setTimeout(() => (state.isSystemEnding = false), SYSTEM_END_MS)
  })
  powerMonitor.on('suspend', () => pushToMain('onSystemSuspend'))
  powerMonitor.on('resume', () => pushToMain('onSystemResume'))
  powerMonitor.on('lock-screen', () => pushToMain('onLockScreen'))
  powerMonitor.on('unlock-screen', () => pushToMain('onUnlockScreen'))
  nativeTheme.on('updated', () => {
    trayManager.updateTrayMenu()
    pushToMain('onThemeUpdated', nativeTheme.shouldUseDarkColors ? 'Dark' : 'Light')
  })
}
