import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { renewDesktopEntries, setStartAtLogin, startsAtLogin } from '#host/main/desktop/desktopEntries.ts'

const home = mkdtempSync(join(tmpdir(), 'entries-'))
vi.mock('electron', () => ({ app: { name: 'Varnok', isPackaged: true, getPath: () => home } }))

afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(home, { recursive: true })
})

test('a packaged image is found for links and at login, also after an update has given it another name', () => {
  vi.stubEnv('CHROME_DESKTOP', 'varnok.desktop')
  vi.stubEnv('XDG_DATA_HOME', '')
  const entries = ['autostart/Varnok.desktop', '.local/share/applications/varnok.desktop']
  const commands = () =>
    entries.map((path) => /^Exec=(.*)$/m.exec(readFileSync(join(home, path), 'utf8'))?.[1])
  vi.stubEnv('APPIMAGE', '/opt/100 % $1.AppImage')
  setStartAtLogin(true)
  renewDesktopEntries()
  expect(commands()).toEqual(['"/opt/100 %% \\\\$1.AppImage"', '"/opt/100 %% \\\\$1.AppImage" %u'])
  vi.stubEnv('APPIMAGE', '/opt/varnok-2.AppImage')
  renewDesktopEntries()
  expect(commands()).toEqual(['"/opt/varnok-2.AppImage"', '"/opt/varnok-2.AppImage" %u'])

  setStartAtLogin(false)
  renewDesktopEntries()
  expect(startsAtLogin()).toBe(false)
})
