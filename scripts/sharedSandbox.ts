// One sandbox for all programs started from this folder: the first start brings it up, the last one to leave ends it.
// What it remembers lies in .run/demo/, beside the profiles of those programs. `VARNOK_DEMO_FOLDER` names another folder
// than .run/, for a demo that has nothing to do with this one.
import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { openSync, rmSync } from 'node:fs'
import { connect, createServer, type Socket } from 'node:net'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout as wait } from 'node:timers/promises'
import type { Sandbox } from '#sandbox/types.ts'
import { alone } from '#scripts/alone.ts'

export type SandboxFacts = Pick<
  Sandbox,
  'domain' | 'port' | 'certificateHash' | 'nameServer' | 'browserAddress' | 'accounts'
>

type Greeting = SandboxFacts & { wasOutdated: boolean }

const root = join(import.meta.dirname, '..')
const folder = process.env.VARNOK_DEMO_FOLDER ?? join(root, '.run')
const demo = join(folder, 'demo')
const logFile = join(folder, 'sandbox.log')
const id = createHash('sha256').update(folder).digest('hex').slice(0, 12)
const address = process.platform === 'win32' ? `\\\\.\\pipe\\varnok-${id}` : join(folder, 'sandbox.socket')

const LOOK_EVERY_MS = 100

export const demoProfiles = join(demo, 'profiles')

/**
 * Joins the running sandbox or starts it, and holds it until this process ends. Tells the terminal what becomes of it.
 * @param fresh forget all that the demo remembers
 */
export async function joinSandbox({ fresh = false } = {}): Promise<SandboxFacts> {
  // Two starts at the same time would both find no sandbox, and bring up one each.
  const socket = await alone(join(folder, 'sandbox.lock'), async () => {
    const running = await reach()
    if (fresh && running) giveUp('The demo is still running. End it before you start it anew.')
    if (fresh) {
      rmSync(demo, { recursive: true, force: true, maxRetries: 5 })
      console.log('The demo starts anew.')
    }
    return running ?? launch()
  })
  const facts = await greetingOf(socket)
  if (!facts) giveUp(`The local PBX ended while it was starting; ${logFile} says why.`)
  if (facts.wasOutdated) console.log('The demo starts anew: what it remembered was written by other code.')
  void hold(socket, facts)
  return facts
}

/**
 * Stays connected to the sandbox, which ends with its last connection. If it ends, another start may bring it back:
 * then this process connects to that one, so that it outlasts the start that brought it.
 */
async function hold(first: Socket, { port }: SandboxFacts): Promise<void> {
  for (let socket: Socket | null = first; ; socket = null) {
    while (!socket) socket = await wait(LOOK_EVERY_MS).then(reach)
    if (socket !== first) {
      const isSame = (await greetingOf(socket))?.port === port
      console.log(
        isSame ? 'The local PBX is back.' : 'The local PBX is a new one. End this run; it is of no use.',
      )
    }
    if (!socket.closed) await once(socket.resume(), 'close').catch(() => undefined)
    console.log(`The local PBX has ended (${logFile}). "npm start" in another terminal brings it back.`)
  }
}

async function launch(): Promise<Socket> {
  const log = openSync(logFile, 'w')
  const child = spawn(process.execPath, [import.meta.filename], {
    cwd: root,
    detached: true,
    stdio: ['ignore', log, log],
  })
  child.unref()
  while (child.exitCode === null && child.signalCode === null) {
    const socket = await wait(LOOK_EVERY_MS).then(reach)
    if (socket) return socket
  }
  giveUp(`The local PBX did not start; ${logFile} says why.`)
}

function reach(): Promise<Socket | null> {
  return new Promise((resolve) => {
    const socket = connect(address, () => resolve(socket))
    socket.on('error', () => resolve(null))
  })
}

async function greetingOf(socket: Socket): Promise<Greeting | undefined> {
  for await (const line of createInterface({ input: socket })) return JSON.parse(line) as Greeting
  return undefined
}

function giveUp(reason: string): never {
  console.error(reason)
  process.exit(1)
}

async function serve(): Promise<void> {
  const { startLastingSandbox } = await import('#sandbox/lasting.ts')
  const { life } = await import('#sandbox/life/index.ts')
  // `VARNOK_DEMO_CROWD=5000 npm start` tries the program in a large company.
  const crowd = Number(process.env.VARNOK_DEMO_CROWD) || 0
  const sandbox = await startLastingSandbox(demo, {
    pages: join(root, 'dist/pages'),
    log: console.log,
    crowd,
    services: life,
  })
  const { domain, port, certificateHash, nameServer, browserAddress, accounts, wasOutdated } = sandbox
  const greeting: Greeting = {
    domain,
    port,
    certificateHash,
    nameServer,
    browserAddress,
    accounts,
    wasOutdated,
  }
  const end = () => {
    server.close()
    void sandbox.close().then(() => process.exit())
  }
  let users = 0
  // The starts that lost an earlier sandbox need a moment to find this one, so it doesn't end before.
  const found = wait(10 * LOOK_EVERY_MS)
  const server = createServer((socket) => {
    users++
    socket.on('error', () => socket.destroy())
    socket.on('close', () => void found.then(() => --users === 0 && end()))
    socket.write(`${JSON.stringify(greeting)}\n`)
    greeting.wasOutdated = false
  })
  process.once('SIGTERM', end)
  if (process.platform !== 'win32') rmSync(address, { force: true })
  server.listen(address)
}

if (import.meta.main) await serve()
