/*
 * Checks the answers of showsTrayIcons by putting a small gdbus script first on the PATH, which
 * prints what the session's bus would reply.
 */
import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { showsTrayIcons } from '#host/customWindows/tray/traySupport.ts'

const bin = mkdtempSync(join(tmpdir(), 'gnome-'))
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(bin, { recursive: true, force: true })
})

test('on GNOME icons show only while the add-on is on; what cannot be asked counts as on', () => {
  const answer = (text: string) => {
    writeFileSync(join(bin, 'gdbus'), `#!/bin/sh\necho '${text}'`)
    chmodSync(join(bin, 'gdbus'), 0o755)
  }
  vi.stubEnv('PATH', `${bin}:/bin`)
  // The variable is a list parted by colons, and GNOME counts at any place in it.
  vi.stubEnv('XDG_CURRENT_DESKTOP', 'ubuntu:GNOME')
  expect(showsTrayIcons()).toBe(true)
  answer('(false,)')
  expect(showsTrayIcons()).toBe(false)
  answer('(true,)')
  expect(showsTrayIcons()).toBe(true)
  answer('(false,)')
  // The script still says no, so a true here shows that other desktops are not asked.
  vi.stubEnv('XDG_CURRENT_DESKTOP', 'KDE')
  expect(showsTrayIcons()).toBe(true)
})
