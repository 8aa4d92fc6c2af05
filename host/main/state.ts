// What the main module knows for as long as the process lives.
import type { BrowserWindow } from 'electron'
import type { TaskbarBadge } from '#host/customWindows/taskbarBadge.ts'
import type { ProtocolAction } from '#host/types/app.ts'

interface State {
  /** The name of the profile; empty for the usual one. */
  profile: string
  /** None before it is created and after it is closed. */
  mainWindow: BrowserWindow | undefined
  /** The badge in Windows' taskbar; other systems have none. */
  taskbarBadge: TaskbarBadge | undefined
  /** Whether there has been a main window, so that one that is missing was closed. */
  hasStarted: boolean
  /** Whether the main window's page has loaded, so that it hears what is pushed to it. */
  isPageReady: boolean
  /** Whether the program is quitting, so that closing the main window really closes it. */
  appQuitting: boolean
  /** Whether the page still saves something, for which quitting waits. */
  isQuitHeld: boolean
  /** Whether the computer shuts down or the user logs out of it, unless another program refuses. */
  isSystemEnding: boolean
  /** Whether somebody is signed in, as the main window last reported it. */
  isUserLoggedIn: boolean
  /** The user's setting as the main window last reported it, such as "Navy Blue"; empty before. */
  theme: string
  /**
   * Whether the program leaves updates alone: by the command line, or because a company updates its installations
   * itself.
   */
  areUpdatesDisabled: boolean
  /** The folder for what the program saves for the user, unless the user chose another one. */
  downloadsFolderPath: string
  /** The folder for what people send in chats; pages may read nothing else. */
  chatDownloadFolderPath: string
  /** What a link asked for before the page could listen. */
  pendingProtocolAction: ProtocolAction | undefined
}

export const state: State = {
  profile: '',
  mainWindow: undefined,
  taskbarBadge: undefined,
  hasStarted: false,
  isPageReady: false,
  appQuitting: false,
  isQuitHeld: false,
  isSystemEnding: false,
  isUserLoggedIn: false,
  theme: '',
  areUpdatesDisabled: false,
  downloadsFolderPath: '',
  chatDownloadFolderPath: '',
  pendingProtocolAction: undefined,
}
