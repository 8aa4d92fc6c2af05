// `Menu` and `Tray`. Chromium's windows have no menu bar and nothing of theirs stands beside the clock, so both are kept
// as data: control.ts lets a test open and click them.
import type {
  Menu as ElectronMenu,
  MenuItem,
  MenuItemConstructorOptions,
  Tray as ElectronTray,
} from 'electron'
import { EventEmitter } from 'node:events'

type Template = (MenuItemConstructorOptions | MenuItem)[]

/** The menu of the moment in each place where one can be. */
export const menus: { application?: Menu | undefined; context?: Menu | undefined; tray?: Menu | undefined } =
  {}

export class Menu extends EventEmitter implements Pick<ElectronMenu, 'popup'> {
  readonly items: MenuItemConstructorOptions[]

  constructor(items: Template) {
    super()
    this.items = items as MenuItemConstructorOptions[]
  }

  static buildFromTemplate(template: Template): Menu {
    return new Menu(template)
  }

  static setApplicationMenu(menu: Menu | null): void {
    menus.application = menu ?? undefined
  }

  /** Only notes the menu: what the user sees is Chromium's own one for text fields. */
  popup(): void {
    menus.context = this
  }
}

type TrayMembers = 'closeContextMenu' | 'popUpContextMenu' | 'setImage' | 'setToolTip'

/** The picture and the text of what Electron shows beside the clock. */
export const trayIcon = { picture: '', toolTip: '' }

export class Tray extends EventEmitter implements Pick<ElectronTray, TrayMembers> {
  constructor(picture: string) {
    super()
    this.setImage(picture)
  }

  /** Takes the path of a file. */
  setImage(picture: string): void {
    trayIcon.picture = picture
  }

  setToolTip(toolTip: string): void {
    trayIcon.toolTip = toolTip
  }

  setContextMenu(menu: Menu | null): void {
    menus.tray = menu ?? undefined
  }

  popUpContextMenu(): void {
    menus.tray?.emit('menu-will-show')
  }

  closeContextMenu(): void {
    menus.tray?.emit('menu-will-close')
  }
}
