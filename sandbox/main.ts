// Runs the sandbox from the command line:
//   node sandbox/main.ts [--port N] [--pages FOLDER] [--json] [--with-parent]
// With --json it prints one line for scripts; with --with-parent it ends when its standard input is closed.
import { parseArgs } from 'node:util'
import { startSandbox } from './index.ts'

const { values } = parseArgs({
  options: {
    port: { type: 'string', default: '0' },
    pages: { type: 'string' },
    json: { type: 'boolean', default: false },
    'with-parent': { type: 'boolean', default: false },
  },
})

const sandbox = await startSandbox({
  port: Number(values.port),
  ...(values.pages !== undefined && { pages: values.pages }),
  log: (line) => console.error(line),
})

const { domain, port, certificateHash, certificate, nameServer, browserAddress, accounts } = sandbox
if (values.json)
  console.log(
    JSON.stringify({ domain, port, certificateHash, certificate, nameServer, browserAddress, accounts }),
  )
else {
  const width = Math.max(...accounts.map(({ email }) => email.length))
  console.log(`The PBX of ${domain} listens on port ${port}.`)
  if (values.pages !== undefined) console.log(`Browser edition: ${browserAddress}`)
  console.log('\nAccounts:')
  for (const { email, password, extension, name, note } of accounts)
    console.log(`  ${email.padEnd(width)}  ${password}  ${extension}  ${name}${note && ` (${note})`}`)
}

const end = () => void sandbox.close().then(() => process.exit())
process.once('SIGINT', end)
process.once('SIGTERM', end)
if (values['with-parent']) process.stdin.on('end', end).on('error', end).resume()
