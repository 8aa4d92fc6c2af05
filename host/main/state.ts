// What the main module knows for as long as the process lives.
import type { BrowserWindow } from 'electron'

interface State {
  /** None before it is created and after it is closed. */
  mainWindow: BrowserWindow | undefined
  appQuitting: boolean
  /** As the main window last reported it. */
  isUserLoggedIn: boolean
  /** Takes what people send in chats; pages may read nothing else. */
  chatDownloadFolderPath: string
}

export const state: State = {
  mainWindow: undefined,
  appQuitting: false,
  isUserLoggedIn: false,
  chatDownloadFolderPath: '',
}
