// The menus of other systems and builds; what the items do is tested in the running program.
import type { MenuItemConstructorOptions } from 'electron'
import { join } from 'node:path'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { initializeOemManagerByBrand } from '#host/brand/oemManager.ts'
import { initializei18n } from '#host/services/i18n.ts'
import { buildMenu } from '#host/main/desktop/menuTemplates.ts'

const { relaunch, BrowserWindow } = vi.hoisted(() => ({
  relaunch: vi.fn(),
  BrowserWindow: class {
    readonly webContents = { reload: vi.fn() }
    readonly maximize = vi.fn()
    readonly isMaximized = () => false
  },
}))
vi.mock('electron', () => ({
  app: { name: 'Larkfield’s & Co', isPackaged: true, relaunch, quit: vi.fn() },
  dialog: { showMessageBox: () => Promise.resolve({ response: 0 }) },
  Menu: { buildFromTemplate: (template: unknown) => template },
  BrowserWindow,
}))

beforeAll(() => {
  vi.spyOn(console, 'debug').mockImplementation(() => undefined)
  initializei18n('en', join(import.meta.dirname, '../../../translations'))
})
afterEach(() => vi.unstubAllGlobals())

const send = vi.fn()
const mainWindow = { isDestroyed: () => false, webContents: { send } }

function itemsOf(menu: string, { platform = 'linux', brand = 'varnok', isDisabled = false } = {}) {
  vi.stubGlobal('process', { ...process, platform })
  initializeOemManagerByBrand(brand)
  const menus = buildMenu({
    updateManager: { isDisabled },
    settings: { get: () => undefined, set: () => undefined },
    isUserLoggedIn: true,
    getMainWindow: () => mainWindow,
  } as never) as unknown as MenuItemConstructorOptions[]
  return menus.find(({ label }) => label === menu)?.submenu as MenuItemConstructorOptions[] | undefined
}

/** The labels of a menu's items; a dash for a separator. */
const labelsOf = (...given: Parameters<typeof itemsOf>) => itemsOf(...given)?.map(({ label }) => label ?? '-')

const click = (item: MenuItemConstructorOptions | undefined, window?: object) =>
  (item?.click as ((clicked: object, window?: object) => void) | undefined)?.({ checked: true }, window)

test('the File menu offers updates only where the program updates itself', () => {
  expect(labelsOf('File')).toEqual(['Check for updates', '-', 'Quit'])
  expect(labelsOf('File', { isDisabled: true })).toEqual(['Quit'])
  expect(labelsOf('File', { isDisabled: true, platform: 'darwin' })).toEqual(['Close window'])
})

test('the program’s own menu is macOS’s, and shows the name as it is', () => {
  expect(labelsOf('Larkfield’s & Co')).toBeUndefined()
  expect(labelsOf('Larkfield’s & Co', { platform: 'darwin' })?.[0]).toBe('About Larkfield’s & Co')
})

test('brands without a documentation have About alone under Help', () => {
  expect(labelsOf('Help')).toHaveLength(5)
  expect(labelsOf('Help', { brand: 'harkley' })).toEqual(['About Larkfield’s & Co'])
})

test('About asks the main window, which knows what to show', () => {
  click(itemsOf('Help')?.at(-1))
  expect(send).toHaveBeenCalledWith('onAboutRequested')
})

test('a restart keeps the arguments, but doesn’t dial again', async () => {
  vi.stubGlobal('process', { ...process, argv: ['varnok', '--profile', 'work', 'tel:123'] })
  click(itemsOf('Advanced')?.[0])
  await vi.waitFor(() => expect(relaunch).toHaveBeenCalledWith({ args: ['--profile', 'work'] }))
})

test('an installed copy leaves the keys of a reload to its pages, and zooms its windows where no system does', () => {
  const window = new BrowserWindow()
  const [reload] = itemsOf('View') ?? []
  expect([reload?.role, reload?.accelerator]).toEqual([undefined, undefined])
  click(reload, window)
  expect(window.webContents.reload).toHaveBeenCalledOnce()
  click(itemsOf('Window')?.[1], window)
  expect(window.maximize).toHaveBeenCalledOnce()
  expect(itemsOf('Window', { platform: 'darwin' })?.[1]?.role).toBe('zoom')
})
