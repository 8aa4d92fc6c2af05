// Reads the program's command line. What it doesn't know is left to Chromium and to links that open the program.
import { parseArgs } from 'node:util'
import { beforeLink } from '#host/main/links/deepLinks.ts'
import { log } from '#host/services/log/log.ts'

export interface CommandLine {
  profile: string | undefined
  /** Address of another update server, when the given one is an address at all. */
  qelmServer: string | undefined
  noUpdate: boolean
  /** Whether an update has just been installed: the installer starts the new version with this argument. */
  updated: boolean
  help: boolean
  version: boolean
}

const options: [name: string, help: string][] = [
  ['profile', 'Name of alternate profile to use, allows for running multiple instances.'],
  [
    'qelm-server',
    'QELM server URL to use to overide the production QELM (e.g. https://qelm-staging.pelmosystems.example)',
  ],
  ['no-update', 'Disable automatic updating.'],
  ['version', 'Displays the version.'],
  ['help', 'Displays this help message.'],
]

export function parseCommandLine(args: string[]): CommandLine {
  const { values } = parseArgs({
    args: beforeLink(args),
    strict: false,
    options: {
      profile: { type: 'string' },
      'qelm-server': { type: 'string' },
      'no-update': { type: 'boolean' },
      updated: { type: 'boolean' },
      version: { type: 'boolean', short: 'v' },
      help: { type: 'boolean', short: 'h' },
    },
  })
  const { 'qelm-server': server } = values
  const qelmServer = typeof server === 'string' && URL.canParse(server) ? server : undefined
  if (server !== undefined && !qelmServer)
    log.warn('Invalid URL provided for QELM server, it will be ignored.')
  return {
    profile: sanitizeProfileName(values.profile),
    qelmServer,
    noUpdate: values['no-update'] === true,
    updated: values.updated === true,
    help: values.help === true,
    version: values.version === true,
  }
}

export function helpText(): string {
  const width = Math.max(...options.map(([name]) => name.length))
  return ['Options:', ...options.map(([name, help]) => `  --${name.padEnd(width)}  ${help}`)].join('\n')
}

/** A profile's name as it can stand in paths; short, because paths are limited. */
function sanitizeProfileName(name: unknown): string | undefined {
  if (typeof name !== 'string') return undefined
  return name.replace(/[^\w-]/g, '').slice(0, 50) || undefined
}
