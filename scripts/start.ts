// `npm start`: the local PBX and the program, with people to talk to. Without a display, the browser edition.
import { once } from 'node:events'
import { buildIfChanged } from '#scripts/build.ts'
import { findElectron, sandboxSettings, startProgram } from '#scripts/program.ts'
import { joinSandbox } from '#scripts/sharedSandbox.ts'
import { ensureSystemPackages, hasDisplay } from '#scripts/systemPackages.ts'

await buildIfChanged()
const sandbox = await joinSandbox()
const widest = Math.max(...sandbox.accounts.map(({ email }) => email.length))
console.log('\nSign in as one of these:\n')
for (const { email, password, name, note } of sandbox.accounts)
  console.log(`  ${email.padEnd(widest)}  ${password}   ${name}${note && ` (${note})`}`)

if (hasDisplay()) {
  const electron = findElectron()
  if (!electron && !ensureSystemPackages({ display: false })) process.exit(1)
  console.log(`\nRunning on ${electron ? 'Electron' : 'electron-local, with the browser of this machine'}.\n`)
  const program = startProgram({ electron, args: process.argv.slice(2), env: sandboxSettings(sandbox) })
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => program.kill(signal))
  await once(program, 'exit')
} else {
  console.log(`\nNo display here, so open the browser edition: ${sandbox.browserAddress}`)
  console.log('The browser will warn about the certificate, which was made for this run. Ctrl+C ends it.\n')
  await new Promise((resolve) => ['SIGINT', 'SIGTERM'].forEach((signal) => process.on(signal, resolve)))
}
sandbox.leave()
process.exit()
