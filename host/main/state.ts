// What the main module knows for as long as the process lives.
import type { BrowserWindow } from 'electron'
import type { TaskbarBadge } from '#host/customWindows/taskbarBadge.ts'
import type { ProtocolAction } from '#host/types/app.ts'

interface State {
  /** Empty for the usual one. */
  profile: string
  /** None before it is created and after it is closed. */
  mainWindow: BrowserWindow | undefined
  /** On Windows, while there is a main window. */
  taskbarBadge: TaskbarBadge | undefined
  /** There was a main window, so one that is missing was closed. */
  hasStarted: boolean
  /** The main window's page has loaded, so it hears what is pushed to it. */
  isPageReady: boolean
  /** From then on, closing the main window really closes it. */
  appQuitting: boolean
  /** The page still saves something. */
  isQuitHeld: boolean
  /** The computer shuts down or the user logs out of it, unless another program refuses. */
  isSystemEnding: boolean
  /** As the main window last reported it. */
  isUserLoggedIn: boolean
  /** The user's setting as the main window last reported it, such as "Navy Blue"; empty before. */
  theme: string
  /** By the command line, or because a company updates its installations itself. */
  areUpdatesDisabled: boolean
  /** Takes what the program saves for the user, unless the user chose another folder. */
  downloadsFolderPath: string
  /** Takes what people send in chats; pages may read nothing else. */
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
