// `npm run dev`: the program with pages that reload as they are edited. The host is built once, at the start.
import { once } from 'node:events'
import { createServer } from 'vite'
import { buildHost } from '#scripts/build.ts'
import { findElectron, sandboxSettings, startProgram } from '#scripts/program.ts'
import { joinSandbox } from '#scripts/sharedSandbox.ts'

const [vite, sandbox] = await Promise.all([
  createServer({ server: { host: '127.0.0.1' } }).then((server) => server.listen()),
  joinSandbox(),
  buildHost(),
])
const [address] = vite.resolvedUrls?.local ?? []
if (!address) throw new Error('The development server has no address')
console.log(`Sign in as ${sandbox.accounts[0]?.email ?? ''} with "${sandbox.accounts[0]?.password ?? ''}".`)

const program = startProgram({
  electron: findElectron(),
  args: process.argv.slice(2),
  env: { ...sandboxSettings(sandbox), VARNOK_DEV_SERVER: address },
})
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => program.kill(signal))
await once(program, 'exit')
sandbox.leave()
await vite.close()
process.exit()
