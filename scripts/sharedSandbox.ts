// One sandbox for all programs started from this folder: the first start brings it up, the last one to leave ends it.
import { spawn } from 'node:child_process'
import { rmSync, mkdirSync } from 'node:fs'
import { connect, createServer, type Socket } from 'node:net'
import { createHash } from 'node:crypto'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout as wait } from 'node:timers/promises'
import type { Sandbox } from '#sandbox/types.ts'

export type SandboxFacts = Pick<
  Sandbox,
  'domain' | 'port' | 'certificateHash' | 'nameServer' | 'browserAddress' | 'accounts'
>

const root = join(import.meta.dirname, '..')
const id = createHash('sha256').update(root).digest('hex').slice(0, 12)
const address = process.platform === 'win32' ? `\\\\.\\pipe\\varnok-${id}` : join(root, '.run/sandbox.socket')

/** Joins the running sandbox or starts it; it lives until everybody who joined has left. */
export async function joinSandbox(): Promise<SandboxFacts & { leave(): void }> {
  let socket = await reach()
  if (!socket) {
    mkdirSync(join(root, '.run'), { recursive: true })
    spawn(process.execPath, [import.meta.filename], { cwd: root, detached: true, stdio: 'ignore' }).unref()
    for (let tries = 0; !socket && tries < 100; tries++) {
      await wait(100)
      socket = await reach()
    }
  }
  if (!socket) throw new Error('The local PBX did not start; "node sandbox/main.ts" shows why.')
  const held = socket
  for await (const line of createInterface({ input: held }))
    return { ...(JSON.parse(line) as SandboxFacts), leave: () => held.destroy() }
  throw new Error('The local PBX ended while it was starting.')
}

function reach(): Promise<Socket | null> {
  return new Promise((resolve) => {
    const socket = connect(address, () => resolve(socket))
    socket.once('error', () => resolve(null))
  })
}

async function serve(): Promise<void> {
  const { startSandbox } = await import('#sandbox/index.ts')
  const sandbox = await startSandbox({ pages: join(root, 'dist/pages') })
  const { domain, port, certificateHash, nameServer, browserAddress, accounts } = sandbox
  const facts: SandboxFacts = { domain, port, certificateHash, nameServer, browserAddress, accounts }
  const users = new Set<Socket>()
  const server = createServer((socket) => {
    users.add(socket)
    socket.on('error', () => socket.destroy())
    socket.on('close', () => {
      users.delete(socket)
      if (users.size === 0) server.close(() => void sandbox.close().then(() => process.exit()))
    })
    socket.write(`${JSON.stringify(facts)}\n`)
  })
  if (process.platform !== 'win32') rmSync(address, { force: true })
  server.listen(address)
}

if (import.meta.main) await serve()
