// What `npm start` and `npm run dev` have in common: what the terminal tells a newcomer, and the run until Ctrl+C.
import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { parseArgs } from 'node:util'
import { demoAgreement } from '#sandbox/company/agreement.ts'
import { alone } from '#scripts/alone.ts'
import { findElectron, sandboxSettings, startProgram } from '#scripts/program.ts'
import { demoProfiles, type SandboxFacts } from '#scripts/sharedSandbox.ts'
import { ensureSystemPackages } from '#scripts/systemPackages.ts'

const endings = ['SIGINT', 'SIGTERM'] as const

/** The exit code by which the program says that an earlier start is running with this profile. */
const LATER_START = 75

const CERTIFICATE_WARNING = 'The browser will warn about the certificate, which the demo made for itself.'

/** A program that takes longer to end may hang. */
const FAREWELL_MS = 5000

const { values: given } = parseArgs({
  strict: false,
  options: { fresh: { type: 'boolean' }, profile: { type: 'string' } },
})
export const wantsFresh = given.fresh === true

/** @param server what the sign-in form takes as this sandbox's name */
function tellAccounts({ accounts, domain, port }: SandboxFacts, server?: string): void {
  const usual = accounts.filter(({ note }) => !note)
  // A start with a profile of its own runs beside the first one, so it is told of another user.
  const [user] = usual.splice(given.profile ? 1 : 0, 1)
  const special = accounts.filter(({ note }) => note)
  const widest = Math.max(...special.map(({ email }) => email.length))
  const mailboxes = usual.map(({ email }) => email.replace(`@${domain}`, ''))
  const lines = [
    '',
    `Sign in as  ${user?.email}  with the password  ${user?.password}`,
    '',
    `Colleagues, with the same password and domain: ${mailboxes.join(', ')}`,
    'Other ways to sign in:',
    ...special.map(({ email, note }) => `  ${email.padEnd(widest)}  ${note}`),
    `Guests join the meeting 4711 at https://meet.localhost:${port}/meeting/?number=4711`,
    ...(server ? [CERTIFICATE_WARNING, `Where the form asks for a server: ${server}`] : []),
    '',
  ]
  console.log(lines.join('\n'))
}

/** Runs the desktop program, with its profiles among the demo's files. */
export async function runProgram(sandbox: SandboxFacts, env?: Record<string, string>): Promise<void> {
  // Two starts at once would unpack Electron into the same folder.
  const lock = join(import.meta.dirname, '../.run/electron.lock')
  const electron = await alone(lock, () => Promise.resolve(findElectron()))
  if (!electron && !ensureSystemPackages({ display: false })) process.exit(1)
  console.log(`Running on ${electron ? 'Electron' : 'electron-local, with the browser of this machine'}.`)
  tellAccounts(sandbox, `pbx.${sandbox.domain}`)
  const program = startProgram({
    electron,
    args: process.argv.slice(2).filter((argument) => argument !== '--fresh'),
    env: {
      ...sandboxSettings(sandbox),
      VARNOK_APP_DATA: demoProfiles,
      VARNOK_LATER_START_CODE: String(LATER_START),
      BRAND_EULA: demoAgreement,
      ...env,
    },
  })
  endOnSignal(program)
  await once(program, 'exit')
  process.exitCode = program.exitCode ?? 1
  if (program.exitCode !== LATER_START) return
  process.exitCode = 0
  console.log(
    [
      'The program is running already, and its window comes to the front.',
      'If none does, it hangs: end it with Ctrl+C in its terminal, and start again.',
      ...(given.profile ? [] : ['A second user beside the first: npm start -- --profile second']),
    ].join('\n'),
  )
}

function endOnSignal(program: ChildProcess): void {
  let isLate = false
  for (const signal of endings) process.on(signal, () => program.kill(isLate ? 'SIGKILL' : signal))
  const hurry = () => {
    isLate = true
    console.log('The program has not ended yet. Ctrl+C once more ends it by force.')
  }
  process.once('SIGINT', () => setTimeout(hurry, FAREWELL_MS).unref())
}

export async function offerBrowserEdition(sandbox: SandboxFacts): Promise<void> {
  tellAccounts(sandbox)
  console.log(`No display here, so open the browser edition: ${sandbox.browserAddress}`)
  console.log(`${CERTIFICATE_WARNING} Ctrl+C ends it.\n`)
  await Promise.race(endings.map((signal) => once(process, signal)))
}
