// Makes "virtual:licenses": the open-source software that the program is shipped with.
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Plugin } from 'vite'

const MODULE = 'virtual:licenses'
const CODE_HOST = 'github.com'
const REGISTRY = 'https://registry.npmjs.org'
/** Our own, or closed. */
const NOT_LISTED = ['@sdk/omni', '@varnok-next/icons', '@varnok-next/ffmpeg']

export interface LicenseRow {
  name: string
  licenseType: string
  /** Of the source; empty when none is known. */
  link: string
  installedVersion: string
}

interface Manifest {
  version?: string
  license?: string | { type?: string }
  repository?: string | { url?: string }
  dependencies?: Record<string, string>
}

function readManifest(folder: string): Manifest {
  const file = join(folder, 'package.json')
  return existsSync(file) ? (JSON.parse(readFileSync(file, 'utf8')) as Manifest) : {}
}

/** Empty for an address that the public can't open. */
export function publicLink(repository: Manifest['repository']): string {
  const link = ((typeof repository === 'object' ? repository.url : repository) ?? '')
    .replace(
      new RegExp(`^(?:(?:git\\+)?ssh://(?:git@)?|git@|git://)${CODE_HOST}[:/]`),
      `https://${CODE_HOST}/`,
    )
    // The package manager's short form.
    .replace(/^(?:github:)?(?=[\w.-]+\/[\w.-]+$)/, `https://${CODE_HOST}/`)
    .replace(/^git\+(?=https:\/\/)/, '')
    .replace(/\.git$/, '')
  return /^https?:\/\//.test(link) ? link : ''
}

const rowOf = (name: string, { license, repository, version }: Manifest): LicenseRow => ({
  name,
  licenseType: (typeof license === 'object' ? license.type : license) ?? 'n/a',
  link: publicLink(repository),
  installedVersion: version ?? 'n/a',
})

async function askRegistry(name: string): Promise<string> {
  try {
    const answer = await fetch(`${REGISTRY}/${name}/latest`, { signal: AbortSignal.timeout(5000) })
    return answer.ok ? publicLink(((await answer.json()) as Manifest).repository) : ''
  } catch {
    return ''
  }
}

export const shippedFfmpeg = (root: string): string =>
  join(root, 'node_modules/@ffmpeg/core/dist/esm/ffmpeg-core.wasm')

/** A package brings them, whose version is its own: theirs are in the file. Of the codec it doesn't tell one. */
function programRows(root: string): LicenseRow[] {
  const program = shippedFfmpeg(root)
  const { license } = readManifest(join(root, 'node_modules/@ffmpeg/core'))
  const version = existsSync(program)
    ? /%s version (\d[\w.]*)/.exec(readFileSync(program, 'latin1'))?.[1]
    : undefined
  return [
    rowOf('ffmpeg', { license, version, repository: 'FFmpeg/FFmpeg' }),
    rowOf('opus', { license: 'BSD-3-Clause', repository: 'xiph/opus' }),
  ]
}

/** Copied into `ui/assets/`, so no manifest names them. */
const pictureRows = [rowOf('fluentui-emoji', { license: 'MIT', repository: 'microsoft/fluentui-emoji' })]

export async function listLicenses(root: string, { isRelease = false } = {}): Promise<LicenseRow[]> {
  const names = Object.keys(readManifest(root).dependencies ?? {}).filter(
    (name) => !NOT_LISTED.includes(name),
  )
  const rows = names.map(async (name) => {
    const manifest = readManifest(join(root, 'node_modules', name))
    const row = rowOf(name, manifest)
    if (isRelease && manifest.version && !row.link) row.link = await askRegistry(name)
    return row
  })
  return [...(await Promise.all(rows)), ...programRows(root), ...pictureRows].sort((a, b) =>
    a.name.localeCompare(b.name),
  )
}

export function licenseDataPlugin(): Plugin {
  // Only `npm run package` builds a release; every other build stays on this machine.
  const isRelease = process.env.VARNOK_RELEASE === '1'
  let table: Promise<LicenseRow[]> | undefined
  return {
    name: 'license-data',
    resolveId: (id) => (id === MODULE ? `\0${MODULE}` : undefined),
    async load(id) {
      if (id !== `\0${MODULE}`) return undefined
      table ??= listLicenses(join(import.meta.dirname, '../..'), { isRelease })
      return `export default ${JSON.stringify(await table)}`
    },
  }
}
