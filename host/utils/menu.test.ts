// The menus of other systems and builds; what the items do is tested in the running program.
import type { MenuItemConstructorOptions } from 'electron'
import { join } from 'node:path'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { initializeOemManagerByBrand } from '#host/utils/brand/oemManager.ts'
import { initializei18n } from '#host/utils/i18n.ts'
import { buildMenu } from '#host/utils/menu.ts'

vi.mock('electron', () => ({
  app: { name: 'Larkfield’s & Co', isPackaged: true },
  Menu: { buildFromTemplate: (template: unknown) => template },
}))

beforeAll(() => {
  vi.spyOn(console, 'debug').mockImplementation(() => undefined)
  initializei18n('en', join(import.meta.dirname, '../../translations'))
})
afterEach(() => vi.unstubAllGlobals())

/** The labels of a menu's items; a dash for a separator. */
function labelsOf(menu: string, { platform = 'linux', brand = 'varnok', isDisabled = false } = {}) {
  vi.stubGlobal('process', { ...process, platform })
  initializeOemManagerByBrand(brand)
  const menus = buildMenu({
    updateManager: { isDisabled },
    settings: { get: () => undefined },
    isUserLoggedIn: true,
  } as never) as unknown as MenuItemConstructorOptions[]
  const items = menus.find(({ label }) => label === menu)?.submenu as MenuItemConstructorOptions[] | undefined
  return items?.map(({ label }) => label ?? '-')
}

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
