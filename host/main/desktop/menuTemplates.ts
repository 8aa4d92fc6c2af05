// The application's menu bar, and the context menu of text fields. Items that concern the pages only tell the main window.
import {
  app,
  BrowserWindow,
  dialog,
  Menu,
  shell,
  type MenuItemConstructorOptions,
  type MessageBoxOptions,
  type WebContents,
} from 'electron'
import { openExternalSafe } from '#host/main/links/externalLinks.ts'
import { relaunch } from '#host/main/relaunch.ts'
import { push } from '#host/main/windows/windows.ts'
import { getLogFilePath, log } from '#host/services/log/log.ts'
import type { Settings } from '#host/services/settings.ts'
import { BrandEdition } from '#host/brand/oemList.ts'
import { oemManagerInstance } from '#host/brand/oemManager.ts'
import { beforeLink } from '#host/main/links/deepLinks.ts'
import { t, type TextKey } from '#host/services/i18n.ts'

const BRANDS_WITH_DOCUMENTATION: number[] = [BrandEdition.VARNOK, BrandEdition.STAFF]

export interface MenuOptions {
  updateManager: { isDisabled: boolean }
  onViewLogs: () => void
  getMainWindow: () => BrowserWindow | undefined
  onSendFeedback: () => void
  isUserLoggedIn: boolean
  settings: Settings
}

type Items = MenuItemConstructorOptions[]
type Role = MenuItemConstructorOptions['role']

const separator: Items = [{ type: 'separator' }]

const label = (key: TextKey) => t(key, { appName: app.name, escapeValue: false })

/** An item that does what the system has its own name and shortcut for. */
const standard = (role: Role, key: TextKey): MenuItemConstructorOptions => ({ role, label: label(key) })

const editing = {
  undo: standard.bind(null, 'undo', 'menu.edit.undo'),
  redo: standard.bind(null, 'redo', 'menu.edit.redo'),
  cut: standard.bind(null, 'cut', 'menu.edit.cut'),
  copy: standard.bind(null, 'copy', 'menu.edit.copy'),
  paste: standard.bind(null, 'paste', 'menu.edit.paste'),
  selectAll: standard.bind(null, 'selectAll', 'menu.edit.select-all'),
}

export function buildMenu(options: MenuOptions) {
  const isMac = process.platform === 'darwin'
  const about: Items = [
    {
      label: label('menu.app.about'),
      // The main window's page answers by asking for the About window, since it has the facts to show.
      click: () => push(options.getMainWindow(), 'onAboutRequested'),
    },
  ]
  return Menu.buildFromTemplate([
    ...(isMac ? [{ label: app.name, submenu: [...about, ...macItems()] }] : []),
    { role: 'fileMenu', label: label('menu.file.label'), submenu: fileItems(options, isMac) },
    {
      role: 'editMenu',
      label: label('menu.edit.label'),
      submenu: [
        editing.undo(),
        editing.redo(),
        ...separator,
        editing.cut(),
        editing.copy(),
        editing.paste(),
        standard('pasteAndMatchStyle', 'menu.edit.paste-and-match-style'),
        standard('delete', 'menu.edit.delete'),
        editing.selectAll(),
      ],
    },
    { role: 'viewMenu', label: label('menu.view.label'), submenu: viewItems() },
    { label: label('menu.advanced.label'), submenu: advancedItems(options) },
    {
      role: 'windowMenu',
      label: label('menu.window.label'),
      submenu: [standard('minimize', 'menu.window.minimize'), zoomItem(isMac)],
    },
    { role: 'help', label: label('menu.help.label'), submenu: [...helpItems(options), ...about] },
  ])
}

/** The item that gives a window all the room, or takes it back. Only macOS has it by itself. */
const zoomItem = (isMac: boolean): MenuItemConstructorOptions =>
  isMac
    ? standard('zoom', 'menu.window.zoom')
    : {
        label: label('menu.window.zoom'),
        click: (_item, window) => (window?.isMaximized() ? window.unmaximize() : window?.maximize()),
      }

export function buildContextMenu() {
  const { undo, redo, cut, copy, paste, selectAll } = editing
  return Menu.buildFromTemplate([undo(), redo(), ...separator, cut(), copy(), paste(), selectAll()])
}

const macItems = (): Items => [
  ...separator,
  standard('services', 'menu.app.services'),
  ...separator,
  standard('hide', 'menu.app.hide-app'),
  standard('hideOthers', 'menu.app.hide-others'),
  standard('unhide', 'menu.app.show-all'),
  ...separator,
  standard('quit', 'menu.app.quit-app'),
]

const fileItems = ({ updateManager, getMainWindow }: MenuOptions, isMac: boolean): Items => [
  ...(updateManager.isDisabled
    ? []
    : [
        {
          label: label('menu.file.check-for-updates'),
          click: () => push(getMainWindow(), 'onMenuCheckForUpdates'),
        },
        ...separator,
      ]),
  isMac ? standard('close', 'menu.file.close') : standard('quit', 'menu.file.quit'),
]

/**
 * An item that loads the page anew. In an installed copy it has no keys: a reload ends calls, and the pages answer
 * messages by the same ones.
 */
const reloading = (
  role: 'reload' | 'forceReload',
  key: TextKey,
  reload: (contents: WebContents) => void,
): MenuItemConstructorOptions =>
  app.isPackaged
    ? {
        label: label(key),
        click: (_item, window) => window instanceof BrowserWindow && reload(window.webContents),
      }
    : standard(role, key)

const viewItems = (): Items => [
  reloading('reload', 'menu.view.reload', (contents) => contents.reload()),
  reloading('forceReload', 'menu.view.force-reload', (contents) => contents.reloadIgnoringCache()),
  standard('toggleDevTools', 'menu.view.toggle-dev-tools'),
  ...separator,
  standard('resetZoom', 'menu.view.actual-size'),
  standard('zoomIn', 'menu.view.zoom-in'),
  standard('zoomOut', 'menu.view.zoom-out'),
  ...separator,
  standard('togglefullscreen', 'menu.view.toggle-full-screen'),
]

const advancedItems = ({ settings, getMainWindow }: MenuOptions): Items => [
  {
    type: 'checkbox',
    label: label('menu.advanced.ignore-certificate-errors'),
    checked: settings.get('advanced.ignoreCertificateErrors') ?? false,
    click: ({ checked }) => {
      settings.set('advanced.ignoreCertificateErrors', checked)
      askForRestart(getMainWindow()).catch((error: unknown) => log.error('The question failed:', error))
    },
  },
  ...separator,
  {
    label: label('menu.advanced.open-log-file'),
    click: () =>
      void shell.openPath(getLogFilePath()).then((failure) => {
        if (failure) log.error('Failed to open the log file:', failure)
      }),
  },
]

function helpItems({ onViewLogs, onSendFeedback, isUserLoggedIn }: MenuOptions): Items {
  const { edition, documentationPage } = oemManagerInstance ?? {}
  if (edition === undefined || !BRANDS_WITH_DOCUMENTATION.includes(edition)) return []
  return [
    { label: label('menu.help.documentation'), click: () => openExternalSafe(documentationPage ?? '') },
    { label: label('menu.help.view-logs'), click: onViewLogs },
    {
      label: label('menu.help.send-feedback'),
      visible: isUserLoggedIn,
      click: () => onSendFeedback(),
    },
    ...separator,
  ]
}

async function askForRestart(window: BrowserWindow | undefined): Promise<void> {
  const question: MessageBoxOptions = {
    type: 'info',
    title: t('common.restart-required'),
    message: t('common.restart-required-msg'),
    detail: t('common.restart-required-detail'),
    buttons: [t('common.button-restart'), t('common.button-later')],
    defaultId: 0,
    cancelId: 1,
  }
  const answer = window ? dialog.showMessageBox(window, question) : dialog.showMessageBox(question)
  if ((await answer).response !== 0) return
  // The new start doesn't get the link that may have started this one, since that has been followed.
  relaunch(beforeLink(process.argv.slice(1)))
  app.quit()
}
