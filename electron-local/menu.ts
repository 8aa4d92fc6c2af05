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

export class Menu implements Pick<ElectronMenu, 'popup'> {
  readonly items: MenuItemConstructorOptions[]

  constructor(items: Template) {
    this.items = items as MenuItemConstructorOptions[]
  }

  static buildFromTemplate(template: Template): Menu {
    return new Menu(template)
  }

  static setApplicationMenu(menu: Menu | null): void {
    menus.application = menu ?? undefined
  }

  /** The user sees Chromium's own menu for text fields. */
  popup(): void {
    menus.context = this
  }
}

export class Tray extends EventEmitter implements Pick<ElectronTray, 'setToolTip'> {
  toolTip = ''

  setToolTip(toolTip: string): void {
    this.toolTip = toolTip
  }

  setContextMenu(menu: Menu | null): void {
    menus.tray = menu ?? undefined
  }
}
