// What the program is compared with: the same browser, showing an empty page.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { childStartedWith } from '#bench/processes.ts'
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
