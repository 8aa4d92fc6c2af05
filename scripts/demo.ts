// What `npm start` and `npm run dev` have in common: what the terminal tells a newcomer, and the run until Ctrl+C.
import { once } from 'node:events'
import { demoAgreement } from '#sandbox/company/agreement.ts'
import { sandboxSettings, startProgram, type ProgramOptions } from '#scripts/program.ts'
import { demoProfiles, type SandboxFacts } from '#scripts/sharedSandbox.ts'

const endings = ['SIGINT', 'SIGTERM'] as const

export const wantsFresh = process.argv.includes('--fresh')

/** @param server what the sign-in form takes as this sandbox's name */
function tellAccounts({ accounts, domain, port }: SandboxFacts, server?: string): void {
  const [first, ...colleagues] = accounts.filter(({ note }) => !note)
  const special = accounts.filter(({ note }) => note)
  const widest = Math.max(...special.map(({ email }) => email.length))
  const mailboxes = colleagues.map(({ email }) => email.replace(`@${domain}`, ''))
  const lines = [
    '',
    `Sign in as  ${first?.email}  with the password  ${first?.password}`,
    '',
    `Colleagues, with the same password and domain: ${mailboxes.join(', ')}`,
    'Other ways to sign in:',
    ...special.map(({ email, note }) => `  ${email.padEnd(widest)}  ${note}`),
    `Guests join the meeting 4711 at https://meet.localhost:${port}/meeting/?number=4711`,
    ...(server ? [`Where the form asks for a server: ${server}`] : []),
    '',
  ]
  console.log(lines.join('\n'))
}

/** Runs the desktop program, with its profiles among the demo's files. */
export async function runProgram(sandbox: SandboxFacts, { electron, env }: ProgramOptions): Promise<void> {
  tellAccounts(sandbox, `pbx.${sandbox.domain}`)
  const program = startProgram({
    electron,
    args: process.argv.slice(2).filter((argument) => argument !== '--fresh'),
    env: { ...sandboxSettings(sandbox), VARNOK_APP_DATA: demoProfiles, BRAND_EULA: demoAgreement, ...env },
  })
  for (const signal of endings) process.on(signal, () => program.kill(signal))
  await once(program, 'exit')
  process.exitCode = program.exitCode ?? 1
}

export async function offerBrowserEdition(sandbox: SandboxFacts): Promise<void> {
  tellAccounts(sandbox)
  console.log(`No display here, so open the browser edition: ${sandbox.browserAddress}`)
  console.log(
    'The browser will warn about the certificate, which the demo made for itself. Ctrl+C ends it.\n',
  )
  await Promise.race(endings.map((signal) => once(process, signal)))
}
