// The program's icon beside the clock. It shows the user's presence, and flashes when something new has come. While it
// is there, closing the main window only hides it.
import { app, Menu, Tray, type BrowserWindow } from 'electron'
import * as z from 'zod'
import { openPresenceStatusMenu } from '#host/customWindows/presence.ts'
import {
  getTrayIcon,
  getTrayNotificationIcon,
  getTrayOfflineIcon,
} from '#host/customWindows/tray/pictures.ts'
import { signedOutInfo, trayUpdate, updated, type TrayInfo } from '#host/customWindows/tray/trayInfo.ts'
import { showsTrayIcons } from '#host/customWindows/tray/traySupport.ts'
import { buildTrayMenu, type TrayActions } from '#host/customWindows/tray/trayMenu.ts'
import { focusWindow } from '#host/main/windows/focusWindow.ts'
import { handle } from '#host/main/requests.ts'
import { log } from '#host/services/log/log.ts'
import type { TrayMenuInfo } from '#host/types/tray.ts'

const FLASH_MS = 1000

export class TrayManager {
  #info: TrayInfo = signedOutInfo
  #tray: Tray | undefined
  #mainWindow: BrowserWindow | undefined
  #picture = ''
  #flashing: NodeJS.Timeout | undefined
  #isMenuOpen = false

  /** Whether the user can bring a hidden window back by the tray's icon. */
  hasTray(): boolean {
    return this.#tray !== undefined && showsTrayIcons()
  }

  /** The icon comes with the first main window. */
  setWindow(mainWindow: BrowserWindow): void {
    this.#mainWindow = mainWindow
    this.#tray ??= this.#createTray()
    mainWindow.on('focus', () => this.updateTrayMenu())
    mainWindow.on('blur', () => this.updateTrayMenu())
    this.updateTrayMenu()
  }

  /** Builds the menu anew. It needs no update after a change of the language or of the system's colours. */
  updateTrayMenu(update: Partial<TrayMenuInfo> = {}): void {
    this.#info = updated(this.#info, update)
    if (!this.#tray) return
    if (update.userLoggedOut || !this.#flashing) this.stopFlashing()
    const menu = Menu.buildFromTemplate(buildTrayMenu(this.#info, this.#actions()))
    this.#isMenuOpen = false
    menu.on('menu-will-show', () => (this.#isMenuOpen = true))
    menu.on('menu-will-close', () => (this.#isMenuOpen = false))
    this.#tray.setContextMenu(menu)
  }

  flash(): void {
    let isLit = false
    this.#flashing ??= setInterval(() => {
      isLit = !isLit
      this.#show(isLit ? getTrayNotificationIcon() : this.#statePicture())
    }, FLASH_MS)
  }

  stopFlashing(): void {
    clearInterval(this.#flashing)
    this.#flashing = undefined
    this.#show(this.#statePicture())
  }

  #createTray(): Tray {
    const tray = new Tray((this.#picture = this.#statePicture()))
    const toggleMenu = () => (this.#isMenuOpen ? tray.closeContextMenu() : tray.popUpContextMenu())
    tray.setToolTip(app.name)
    tray.on('click', process.platform === 'darwin' ? toggleMenu : () => focusWindow(this.#mainWindow))
    tray.on('right-click', toggleMenu)
    return tray
  }

  #statePicture(): string {
    return this.#info.userLoggedOut ? getTrayOfflineIcon() : getTrayIcon(this.#info.currentPresenceStatus)
  }

  #show(picture: string): void {
    if (picture !== this.#picture) this.#tray?.setImage(picture)
    this.#picture = picture
  }

  #actions(): TrayActions {
    const window = this.#mainWindow?.isDestroyed() ? undefined : this.#mainWindow
    // A menu ticks a clicked item by itself, but only the main window can say what holds. So the menu is built anew.
    const undoTick = () => this.updateTrayMenu()
    const tell: TrayActions['tell'] = (name, ...payload) => {
      window?.webContents.send(name, ...payload)
      undoTick()
    }
    const isInFront =
      window !== undefined && window.isVisible() && !window.isMinimized() && window.isFocused()
    const toggle = () => {
      if (isInFront) window.hide()
      else focusWindow(window)
      this.updateTrayMenu()
    }
    return {
      tell,
      open(name, ...payload) {
        focusWindow(window)
        tell(name, ...payload)
      },
      askForDuration: (status) => {
        openPresenceStatusMenu(status, this.#info).catch((error: unknown) =>
          log.error('The presence pop-up did not open:', error),
        )
        undoTick()
      },
      ...(process.platform === 'darwin' && { toggle: { isInFront, click: toggle } }),
    }
  }
}

export const trayManager = new TrayManager()

export function setupTray(): void {
  handle('updateTrayMenu', { from: ['main'], args: [trayUpdate.optional()] }, ([update]) =>
    trayManager.updateTrayMenu(update),
  )
  handle('sendDuration', { from: ['main'], args: [z.number()] }, ([currentDuration]) =>
    trayManager.updateTrayMenu({ currentDuration }),
  )
}
