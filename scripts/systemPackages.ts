// Sees to it that there is a browser, and a virtual display for the tests that open real windows.
import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { findBrowser } from '#electron-local/browser.ts'

export function onPath(command: string): boolean {
  return (process.env.PATH ?? '').split(delimiter).some((folder) => existsSync(join(folder, command)))
}

/** Whether windows can open here. */
export function hasDisplay(): boolean {
  return process.platform !== 'linux' || Boolean(process.env.DISPLAY ?? process.env.WAYLAND_DISPLAY)
}

function installWithApt(packages: string[]): boolean {
  console.log(`Installing ${packages.join(' and ')} …`)
  const run = (...args: string[]) =>
    spawnSync('apt-get', args, {
      stdio: ['ignore', 'ignore', 'inherit'],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    }).status === 0
  return run('update') && run('install', '-y', '--no-install-recommends', ...packages)
}

/** Returns whether all is there; otherwise it has said in one sentence what to install. */
export function ensureSystemPackages({ display }: { display: boolean }): boolean {
  const missing = [
    ...(findBrowser() ? [] : ['chromium']),
    ...(display && process.platform === 'linux' && !onPath('Xvfb') ? ['xvfb'] : []),
  ]
  if (missing.length === 0) return true
  if (process.getuid?.() === 0 && onPath('apt-get') && installWithApt(missing)) return true
  console.error(
    missing.includes('chromium')
      ? 'Please install Chromium, Chrome or Edge, or name one in VARNOK_BROWSER, and start again.'
      : 'Please install Xvfb (package "xvfb") and start again.',
  )
  return false
}
