// `npm run dev`: the program with pages that reload as they are edited; without a display, the browser edition.
// The host is built once, at the start.
import { once } from 'node:events'
import { createServer } from 'vite'
import { buildCsp } from '#host/main/contentSecurityPolicy.ts'
import { startSandbox } from '#sandbox/index.ts'
import { buildHost } from '#scripts/build.ts'
import { findElectron, sandboxSettings, startProgram } from '#scripts/program.ts'
import { joinSandbox } from '#scripts/sharedSandbox.ts'
import { hasDisplay } from '#scripts/systemPackages.ts'

async function serveSources(headers: Record<string, string>): Promise<string> {
  const vite = await createServer({
    // The page asks this server for changes also where the sandbox hands it on.
    server: { host: '127.0.0.1', headers, ws: { protocol: 'ws', host: '127.0.0.1' } },
  })
  await vite.listen()
  const [address] = vite.resolvedUrls?.local ?? []
  if (!address) throw new Error('The development server has no address')
  console.log(`Every component in every state: ${address}gallery.html`)
  return address
}

async function openProgram(): Promise<void> {
  const [address, sandbox] = await Promise.all([
    // On electron-local the host can add its policy only to documents that it serves itself.
    serveSources({ 'Content-Security-Policy': buildCsp() }),
    joinSandbox(),
    buildHost(),
  ])
  console.log(`Sign in as ${sandbox.accounts[0]?.email ?? ''} with "${sandbox.accounts[0]?.password ?? ''}".`)
  const program = startProgram({
    electron: findElectron(),
    args: process.argv.slice(2),
    env: { ...sandboxSettings(sandbox), VARNOK_DEV_SERVER: address },
  })
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => program.kill(signal))
  await once(program, 'exit')
  sandbox.leave()
}

async function serveBrowserEdition(): Promise<void> {
  const { browserAddress, accounts } = await startSandbox({ pages: await serveSources({}) })
  console.log(
    `Sign in as ${accounts[0]?.email ?? ''} with "${accounts[0]?.password ?? ''}" at ${browserAddress}`,
  )
  await new Promise((resolve) => ['SIGINT', 'SIGTERM'].forEach((signal) => process.on(signal, resolve)))
}

await (hasDisplay() ? openProgram() : serveBrowserEdition())
process.exit()
