// Starts the built program for a test, in a home folder of its own, and attaches to its windows.
import { once } from 'node:events'
import { existsSync, globSync, mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { chromium, type Browser, type Locator, type Page } from 'playwright-core'
import { ONLY_THIS_MACHINE, PATIENCE } from '#e2e/browser.ts'
import { Desktop } from '#e2e/desktop.ts'
import type { WindowRole } from '#host/main/windows/windows.ts'
import { sandboxSettings, startProgram } from '#scripts/program.ts'
import type { SandboxFacts } from '#scripts/sharedSandbox.ts'

export interface ProgramOptions {
  sandbox?: SandboxFacts
  /** A home folder that an earlier program left, to start again where it ended. */
  home?: string
  /** The path of another build of the host. */
  entry?: string
  /** The folder of an installed copy, which heeds Chromium's switches, but no setting for developers. */
  installed?: string
  args?: string[]
  env?: Record<string, string>
  /** The window that the program opens with, where that is not the main one. */
  firstWindow?: WindowRole
  /** Runs before Playwright attaches, which copies all that comes over the network. It gets the debugging port. */
  beforeAttaching?: (port: string) => Promise<void>
  /** The display on which the program opens real windows. Without one, it runs without windows. */
  display?: string
}

export interface Program {
  /** The page of the main window. */
  page: Page
  /** Waits for a window of that role. Its page is named after it: `callStack` shows `call-stack.html`. */
  window(role: WindowRole): Promise<Page>
  browser: Browser
  /** Controls menus, tray and power, which are outside the pages. */
  desktop: Desktop
  home: string
  pid: number
  /** What the host wrote to its standard output and error. */
  output(): string
  /** Resolves when the host has ended. */
  exited: Promise<number | null>
  /** Starts the program once more beside the running one, and resolves when that start has ended. */
  startAgain(...args: string[]): Promise<void>
  /** Ends the program as its window's close button does, by force when it doesn't end. */
  stop(options?: { keepHome?: boolean }): Promise<void>
}

/** The pause between two looks at whether the program is ready. It is short, since benchmarks measure it, too. */
const PAUSE_MS = 10
/** A busy machine takes many seconds to start a browser. */
const TRIES = 4000

export async function openProgram(options: ProgramOptions = {}): Promise<Program> {
  const home = options.home ?? mkdtempSync(join(tmpdir(), 'varnok-'))
  const config = join(home, '.config')
  mkdirSync(config, { recursive: true })
  for (const stale of endpoints(config)) rmSync(stale)

  const settings = options.sandbox ? sandboxSettings(options.sandbox) : {}
  const rules = [settings.VARNOK_HOST_RULES, ONLY_THIS_MACHINE].filter(Boolean).join(', ')
  const { installed, entry = installed && join(installed, 'dist/local/main.js') } = options
  const env = {
    HOME: home,
    XDG_CONFIG_HOME: config,
    VARNOK_ECHO_LOG: '1',
    ...(options.display ? { DISPLAY: options.display } : { VARNOK_HEADLESS: '1' }),
    ...settings,
    VARNOK_HOST_RULES: rules,
    ...(installed && { VARNOK_INSTALLED: '1' }),
    ...options.env,
  }
  const child = startProgram({
    entry,
    args: [
      '--remote-debugging-port=0',
      ...(installed
        ? [
            `--host-resolver-rules=${rules}`,
            `--ignore-certificate-errors-spki-list=${settings.VARNOK_TRUSTED_CERTIFICATE}`,
            '--allow-loopback-in-peer-connection',
          ]
        : []),
      ...(options.args ?? []),
    ],
    env,
    stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
  })
  let output = ''
  for (const stream of [child.stdout, child.stderr])
    stream?.on('data', (text: Buffer) => (output += text.toString()))
  const exited = once(child, 'exit').then(([code]) => code as number | null)

  const stop: Program['stop'] = async ({ keepHome = false } = {}) => {
    child.kill('SIGTERM')
    const ended = await Promise.race([exited.then(() => true), wait(20_000, false, { ref: false })])
    if (!ended) child.kill('SIGKILL')
    await exited
    if (!keepHome) rmSync(home, { recursive: true, force: true, maxRetries: 5 })
  }

  try {
    const port = await debuggingPort(config, () => child.exitCode !== null)
    await options.beforeAttaching?.(port)
    // Without `noDefaults`, Playwright would take over the program's downloads and theme.
    const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`, { noDefaults: true })
    for (const context of browser.contexts()) context.setDefaultTimeout(PATIENCE)
    return {
      page: await findPage(browser, options.firstWindow ?? 'main'),
      window: (role) => findPage(browser, role),
      browser,
      desktop: new Desktop(child),
      home,
      pid: child.pid ?? 0,
      output: () => output,
      exited,
      async startAgain(...args) {
        await once(startProgram({ args, env, stdio: 'ignore' }), 'exit')
      },
      stop,
    }
  } catch (error) {
    await stop()
    throw new Error(`The program did not open its window.\n${output}`, { cause: error })
  }
}

function endpoints(config: string): string[] {
  return globSync('*/DevToolsActivePort', { cwd: config }).map((path) => join(config, path))
}

/** The debugging port of the browser whose profile lies in that folder. */
export async function debuggingPort(folder: string, ended: () => boolean): Promise<string> {
  for (let tries = 0; tries < TRIES && !ended(); tries++) {
    const [file] = endpoints(folder)
    const port = file && existsSync(file) ? readFileSync(file, 'utf8').split('\n')[0] : ''
    if (port) return port
    await wait(PAUSE_MS)
  }
  throw new Error('No debugging port')
}

/** The oldest of the program's own pages in a window of that role. */
async function findPage(browser: Browser, role: WindowRole): Promise<Page> {
  const path = role === 'main' ? '/' : `/${role.replace(/[A-Z]/g, '-$&').toLowerCase()}.html`
  const starts = ['app://webapp', 'http://webapp.localhost'].map((origin) => origin + path)
  // The main page has many paths, but none that names a file.
  const isPage = (page: Page) => path !== '/' || !new URL(page.url()).pathname.endsWith('.html')
  for (let tries = 0; tries < TRIES; tries++) {
    const page = browser
      .contexts()
      .flatMap((context) => context.pages())
      .find((candidate) => starts.some((start) => candidate.url().startsWith(start)) && isPage(candidate))
    if (page) return page
    await wait(PAUSE_MS)
  }
  throw new Error(`No window shows ${path}`)
}

/** Clicks a button that closes its own window, which may be gone before the click is reported as done. */
export async function clickToClose(button: Locator): Promise<void> {
  const page = button.page()
  const click = button.click().catch((error: unknown) => {
    if (!page.isClosed()) throw error
  })
  await Promise.all([page.waitForEvent('close'), click])
}
