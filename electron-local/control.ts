// What a test does to the parts of the desktop that no page shows. Only the process that started the program can: the
// orders come over the channel between the two.
import type { MenuItemConstructorOptions, Point, Rectangle } from 'electron'
import { parse } from 'node:path'
import { app } from '#electron-local/app.ts'
import { BrowserWindow } from '#electron-local/browserWindow.ts'
import { menus, trayIcon } from '#electron-local/menu.ts'
import { powerMonitor } from '#electron-local/powerMonitor.ts'

export type PowerEvent = 'suspend' | 'resume' | 'lock-screen' | 'unlock-screen'

/** A menu as its user sees it; separators have no label. */
export interface SeenItem {
  label?: string
  /** Said only of items that can't be clicked. */
  enabled?: false
  checked?: boolean
  items?: SeenItem[]
}

export interface SeenWindow {
  url: string
  bounds: Rectangle
  isVisible: boolean
  isFocused: boolean
  isAlwaysOnTop: boolean
  isFrameless: boolean
  isTransparent: boolean
  /** The picture on the window's button in the taskbar. */
  overlay: string | undefined
}

export interface SeenTray {
  /** The name of the picture's file, such as "offline". */
  picture: string
  toolTip: string
  /** The number on the program's icon. */
  badge: number
}

export type Order =
  | { order: 'read menu'; place: keyof typeof menus }
  | { order: 'click'; place: keyof typeof menus; labels: string[] }
  | { order: 'power'; event: PowerEvent }
  | { order: 'read tray' }
  | { order: 'read windows' }
  | { order: 'drag window'; url: string; to: Point }
  /** These two mean the window that was opened first. */
  | { order: 'press key'; key: string; control: boolean }
  | { order: 'close window' }
  | { order: 'is window visible' }

const shown = (items: MenuItemConstructorOptions[] = []) => items.filter(({ visible }) => visible !== false)

const see = ({ label, enabled, type, checked, submenu }: MenuItemConstructorOptions): SeenItem => ({
  ...(label === undefined ? {} : { label }),
  ...(enabled === false ? { enabled } : {}),
  ...(type === 'checkbox' || type === 'radio' ? { checked: checked === true } : {}),
  ...(Array.isArray(submenu) ? { items: shown(submenu).map(see) } : {}),
})

function click(place: keyof typeof menus, labels: string[]): void {
  let items = menus[place]?.items
  let item: MenuItemConstructorOptions | undefined
  for (const label of labels) {
    item = shown(items).find((candidate) => candidate.label === label)
    items = Array.isArray(item?.submenu) ? item.submenu : undefined
  }
  if (!item) throw new Error(`The ${place} menu has no ${labels.join(' → ')}`)
  if (item.enabled === false) return
  if (item.type === 'checkbox') item.checked = !item.checked
  if (item.type === 'radio') item.checked = true
  if (item.role === 'quit') app.quit()
  const run = item.click as ((clicked: MenuItemConstructorOptions) => void) | undefined
  run?.(item)
}

const seeWindow = (window: BrowserWindow): SeenWindow => ({
  url: window.webContents.getURL(),
  bounds: window.getBounds(),
  isVisible: window.isVisible(),
  isFocused: window.isFocused(),
  isAlwaysOnTop: window.isAlwaysOnTop(),
  isFrameless: window.options.frame === false,
  isTransparent: window.options.transparent === true,
  overlay: window.overlay?.toDataURL(),
})

function obey(given: Order): unknown {
  switch (given.order) {
    case 'read menu':
      return shown(menus[given.place]?.items).map(see)
    case 'click':
      click(given.place, given.labels)
      return undefined
    case 'power':
      return powerMonitor.emit(given.event)
    case 'read tray':
      return { ...trayIcon, picture: parse(trayIcon.picture).name, badge: app.badgeCount } satisfies SeenTray
    case 'read windows':
      return BrowserWindow.getAllWindows().map(seeWindow)
    case 'drag window':
      BrowserWindow.getAllWindows()
        .find(({ webContents }) => webContents.getURL().includes(given.url))
        ?.setPosition(given.to.x, given.to.y)
      return undefined
    case 'press key':
      return BrowserWindow.getAllWindows()[0]?.webContents.pressKey(given.key, given.control)
    case 'close window':
      return BrowserWindow.getAllWindows()[0]?.tryClose()
    case 'is window visible':
      return BrowserWindow.getAllWindows()[0]?.isVisible()
  }
}

export function listenToTests(): void {
  process.on('message', ({ id, ...given }: Order & { id: number }) => {
    try {
      process.send?.({ id, value: obey(given) })
    } catch (error) {
      process.send?.({ id, error: String(error) })
    }
  })
  // Listening alone keeps no program alive.
  process.channel?.unref()
}
