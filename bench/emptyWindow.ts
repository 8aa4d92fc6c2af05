// What the program is compared with: the same browser, showing an empty page.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { runInPage } from '#bench/bareDriver.ts'
import { childStartedWith } from '#bench/processes.ts'
import { ONLY_THIS_MACHINE } from '#e2e/browser.ts'
import { debuggingPort } from '#e2e/program.ts'
import { findBrowser } from '#electron-local/browser.ts'

/** Opens one for as long as `use` takes, which is told how many milliseconds the opening took. */
export async function withEmptyWindow<Result>(
  use: (window: { took: number; pid: () => number }) => Result | Promise<Result>,
): Promise<Result> {
  const profile = mkdtempSync(join(tmpdir(), 'varnok-empty-'))
  const started = performance.now()
  const context = await chromium.launchPersistentContext(profile, { executablePath: findBrowser() ?? '' })
  try {
    await (context.pages()[0] ?? (await context.newPage())).goto('data:text/html,<input>')
    return await use({ took: performance.now() - started, pid: () => childStartedWith(profile) })
  } finally {
    await context.close()
    rmSync(profile, { recursive: true, force: true, maxRetries: 5 })
  }
}

export const timeOfEmptyWindow = (): Promise<number> => withEmptyWindow(({ took }) => took)

/** The same without Playwright, for what is measured without it. */
export async function timeOfBareWindow(): Promise<number> {
  const folder = mkdtempSync(join(tmpdir(), 'varnok-empty-'))
  const started = performance.now()
  const profile = join(folder, 'profile')
  const options = [
    ...['--headless', '--no-sandbox', '--remote-debugging-port=0', `--user-data-dir=${profile}`],
    `--host-resolver-rules=${ONLY_THIS_MACHINE}`,
  ]
  const browser = spawn(findBrowser() ?? '', [...options, 'data:text/html,<input>'], { stdio: 'ignore' })
  try {
    const port = await debuggingPort(folder, () => browser.exitCode !== null)
    await runInPage(port, /^data:/, () => document.querySelector('input')?.focus())
    return performance.now() - started
  } finally {
    if (browser.kill()) await once(browser, 'exit')
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}
