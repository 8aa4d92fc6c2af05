// The main window: its placement across runs, what becomes of links that would leave it, and of the user's wish to close it.
import { BrowserWindow, systemPreferences } from 'electron'
import { join } from 'node:path'
import { closeAllChildWindows, openFromPage } from '#host/main/childWindows.ts'
import { openExternalSafe } from '#host/main/externalLinks.ts'
import { MAC_TITLE_BAR, setupMacosTitleBar } from '#host/main/macTitleBar.ts'
import { contextMenu } from '#host/main/menus.ts'
import { isOwnPage, pageAddress } from '#host/main/pages.ts'
import { appIcon } from '#host/main/resources.ts'
import { state } from '#host/main/state.ts'
import { hasTray } from '#host/main/tray.ts'
import { getInitialWindowBounds, WindowPreferences } from '#host/main/windowBounds.ts'
import { setRole, windowOf } from '#host/main/windows.ts'
import type { Settings } from '#host/services/settings.ts'
import { debounce } from '#host/utils/common.ts'

const isMac = process.platform === 'darwin'

/** Finishes when the page has loaded. */
export async function createWindow(settings: Settings): Promise<void> {
  const saved = settings.get('window-bounds')
  const window = new BrowserWindow({
    ...getInitialWindowBounds(saved),
    minWidth: WindowPreferences.MAIN_WINDOW_MIN_WIDTH,
    minHeight: WindowPreferences.MAIN_WINDOW_MIN_HEIGHT,
    show: false,
    autoHideMenuBar: true,
    icon: appIcon,
    ...(isMac ? MAC_TITLE_BAR : {}),
    webPreferences: {
      preload: join(import.meta.dirname, 'bridge/desktop.cjs'),
      contextIsolation: true,
      sandbox: true,
      nodeIntegration: false,
    },
  })
  state.mainWindow = window
  state.hasStarted = true
  setRole(window, 'main')
  window.once('ready-to-show', () => window.show())
  if (saved?.isMaximized || saved?.isFullScreen) window.maximize()

  keepPageInside(window)
  saveBounds(window, settings)
  hideInsteadOfClose(window)
  window.on('focus', () => window.flashFrame(false))
  window.once('closed', () => {
    state.mainWindow = undefined
    state.isPageReady = false
    closeAllChildWindows()
  })
  window.webContents.on('context-menu', (_event, { isEditable }) => {
    if (isEditable) contextMenu?.popup({ window })
  })

  if (isMac) {
    await systemPreferences.askForMediaAccess('microphone')
    await systemPreferences.askForMediaAccess('camera')
  }
  setupMacosTitleBar(window)
  await window.loadURL(pageAddress())
  state.isPageReady = true
}

function keepPageInside(window: BrowserWindow): void {
  window.webContents.setWindowOpenHandler((wish) => {
    openFromPage(wish)
    return { action: 'deny' }
  })
  window.webContents.on('will-navigate', (event) => {
    if (isOwnPage(event.url)) return
    event.preventDefault()
    openExternalSafe(event.url)
  })
}

function saveBounds(window: BrowserWindow, settings: Settings): void {
  const save = debounce(() => {
    if (window.isDestroyed()) return
    const [isMaximized, isFullScreen] = [window.isMaximized(), window.isFullScreen()]
    settings.set('window-bounds', { ...window.getNormalBounds(), isMaximized, isFullScreen })
  }, 300)
  window.on('resize', save)
  window.on('move', save)
  window.on('maximize', save)
  window.on('enter-full-screen', save)
  window.on('leave-full-screen', save)
}

/** Calls and messages go on arriving while the program is only in the tray. */
function hideInsteadOfClose(window: BrowserWindow): void {
  window.on('close', (event) => {
    if (state.appQuitting || !hasTray()) return
    event.preventDefault()
    closeAllChildWindows()
    windowOf('presence')?.close()
    if (window.isFullScreen()) {
      // On macOS a hidden full screen would stay as a black one.
      window.once('leave-full-screen', () => window.hide())
      window.setFullScreen(false)
    } else window.hide()
  })
}
