// Lets the system open the program when the user logs in.
import { app } from 'electron'
import { setStartAtLogin, startsAtLogin } from '#host/main/desktop/desktopEntries.ts'

const isLinux = process.platform === 'linux'

/** Whether the program opens at login; null where it can't decide that: Windows lets no store package do so. */
export function getLaunchOnStartup(): boolean | null {
  if (process.windowsStore) return null
  return isLinux ? startsAtLogin() : app.getLoginItemSettings().openAtLogin
}

export function setLaunchOnStartup(enabled: boolean): void {
  if (isLinux) setStartAtLogin(enabled)
  else app.setLoginItemSettings({ openAtLogin: enabled })
}
