// A sandbox that outlasts its process: what its services keep, its ports and its certificate lie in a folder.
import { createHash } from 'node:crypto'
import { existsSync, globSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { deserialize, serialize } from 'node:v8'
import { domain } from './company/company.ts'
import { startSandbox } from './index.ts'
import { makeCertificate } from './server/certificate.ts'
import type { Sandbox, SandboxOptions } from './types.ts'

interface State extends Required<
  Pick<SandboxOptions, 'certificate' | 'nameServerPort' | 'port' | 'records'>
> {
  /** Tells by which code the state was written. */
  digest: string
}

export interface LastingSandbox extends Sandbox {
  /** Whether there was a state that didn't fit the code, and was thrown away. */
  wasOutdated: boolean
}

const SAVE_EVERY_MS = 250

/** @param folder is emptied when the sandbox starts anew, so that what its clients keep in there goes with it */
export async function startLastingSandbox(
  folder: string,
  options: Pick<SandboxOptions, 'crowd' | 'log' | 'pages' | 'services'> = {},
): Promise<LastingSandbox> {
  const file = join(folder, 'sandbox.state')
  const digest = digestOfCode()
  const saved = read(file, digest)
  const wasOutdated = !saved && existsSync(file)
  if (!saved) rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  mkdirSync(folder, { recursive: true, mode: 0o700 })

  const state: State = saved ?? {
    digest,
    certificate: await makeCertificate(domain),
    nameServerPort: 0,
    port: 0,
    records: new Map(),
  }
  const sandbox = await startSandbox({ ...options, ...state }).catch((error: unknown) => {
    if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error
    return startSandbox({ ...options, ...state, port: 0, nameServerPort: 0 })
  })
  state.port = sandbox.port
  state.nameServerPort = Number(sandbox.nameServer.split(':')[1])
  const stopSaving = keepSaved(file, state)
  return { ...sandbox, wasOutdated, close: () => sandbox.close().then(stopSaving) }
}

function read(file: string, digest: string): State | undefined {
  try {
    const state = deserialize(readFileSync(file)) as State
    return state.digest === digest ? state : undefined
  } catch {
    return undefined
  }
}

/**
 * Saves the state whenever it has changed. It has to look, since services change their records in place and tell
 * nobody. Gives a function that saves a last time and ends this.
 */
function keepSaved(file: string, state: State): () => void {
  let written: Buffer | undefined
  let timer: NodeJS.Timeout
  const save = () => {
    const bytes = serialize(state)
    if (written?.equals(bytes)) return
    writeFileSync(`${file}.part`, bytes)
    renameSync(`${file}.part`, file)
    written = bytes
  }
  const look = () => {
    const begun = performance.now()
    save()
    // With large uploads in it, looking must not take the time that the calls need.
    timer = setTimeout(look, Math.max(SAVE_EVERY_MS, 20 * (performance.now() - begun))).unref()
  }
  look()
  return () => {
    clearTimeout(timer)
    save()
  }
}

/** Stands for all code that decides what a record looks like. */
function digestOfCode(): string {
  const root = join(import.meta.dirname, '..')
  const files = globSync(['sandbox/**/*.ts', 'ui/**/*.wire.ts'], { cwd: root })
  const digest = createHash('sha256')
  for (const file of files.sort())
    if (!file.endsWith('.test.ts')) digest.update(readFileSync(join(root, file)))
  return digest.digest('hex')
}
