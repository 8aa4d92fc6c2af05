// Starts the desktop program from dist/, on Electron or on electron-local, pointed at a sandbox.
import { spawn, spawnSync, type ChildProcess, type StdioOptions } from 'node:child_process'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { MAKER_DOMAIN } from '#host/brand/build.ts'
import type { SandboxFacts } from '#scripts/sharedSandbox.ts'

const root = join(import.meta.dirname, '..')

/** The path of the Electron binary, which the first start fetches; null where it can't be had or can't start. */
export function findElectron(): string | null {
  const folder = join(root, 'node_modules/electron')
  const mark = join(folder, 'path.txt')
  // The file goes with the installed packages, so newly installed ones try again.
  const hasTried = join(folder, '.has-tried')
  if (!existsSync(mark) && !existsSync(hasTried)) {
    console.log('Fetching Electron …')
    spawnSync(process.execPath, [join(folder, 'install.js')], { stdio: 'ignore', timeout: 60_000 })
    writeFileSync(hasTried, '')
    if (!existsSync(mark)) console.log('Electron could not be fetched, so electron-local takes its place.')
  }
  if (!existsSync(mark)) return null
  const electron = join(folder, 'dist', readFileSync(mark, 'utf8'))
  const complaint = tryElectron(electron)
  if (complaint) console.log(`Electron does not start here, so electron-local takes its place:\n${complaint}`)
  return complaint ? null : electron
}

/** Why the binary doesn't start; empty when it does. It aborts for root, and where its sandbox lacks its rights. */
export function tryElectron(binary: string): string {
  const { status, signal, error, stderr } = spawnSync(binary, ['--version'], {
    encoding: 'utf8',
    timeout: 20_000,
  })
  if (error) return error.message
  return status === 0 ? '' : stderr.trim() || `It ended with ${signal ?? status}.`
}

/** What leads the program to the sandbox: its names and the maker's, its certificate, its name server. */
export function sandboxSettings({
  domain,
  port,
  certificateHash,
  nameServer,
}: SandboxFacts): Record<string, string> {
  const here = `127.0.0.1:${port}`
  return {
    VARNOK_HOST_RULES: [domain, `*.${domain}`, `*.${MAKER_DOMAIN}`]
      .map((name) => `MAP ${name}:443 ${here}`)
      .join(', '),
    VARNOK_TRUSTED_CERTIFICATE: certificateHash,
    VARNOK_DNS_SERVER: nameServer,
  }
}

export interface ProgramOptions {
  electron?: string | null
  /** The host's file for electron-local. */
  entry?: string
  args?: string[]
  env?: Record<string, string>
  stdio?: StdioOptions
}

export function startProgram({
  electron = null,
  entry = join(root, 'dist/local/main.js'),
  args = [],
  env = {},
  stdio = 'inherit',
}: ProgramOptions): ChildProcess {
  const [command, start] = electron ? [electron, root] : [process.execPath, entry]
  return spawn(command, [start, ...args], { cwd: root, stdio, env: { ...process.env, ...env } })
}
