// Runs the sandbox alone, for a client that is started by hand: `npx node sandbox/main.ts [--port N] [--pages FOLDER]`.
import { parseArgs } from 'node:util'
import { startSandbox } from './index.ts'

const { values } = parseArgs({
  options: {
    port: { type: 'string', default: '0' },
    pages: { type: 'string' },
  },
})

const sandbox = await startSandbox({
  port: Number(values.port),
  ...(values.pages !== undefined && { pages: values.pages }),
  log: (line) => console.error(line),
})

const { domain, port, browserAddress, accounts } = sandbox
const width = Math.max(...accounts.map(({ email }) => email.length))
console.log(`The PBX of ${domain} listens on port ${port}.`)
if (values.pages !== undefined) console.log(`Browser edition: ${browserAddress}`)
console.log('\nAccounts:')
for (const { email, password, extension, name, note } of accounts)
  console.log(`  ${email.padEnd(width)}  ${password}  ${extension}  ${name}${note && ` (${note})`}`)

const end = () => void sandbox.close().then(() => process.exit())
process.once('SIGINT', end)
process.once('SIGTERM', end)
