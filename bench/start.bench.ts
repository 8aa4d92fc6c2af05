// How long a user waits for the sign-in page, against the time in which the same browser shows an empty window.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { findBrowser } from '#electron-local/browser.ts'
import { openProgram } from '#e2e/program.ts'
import { ratio, type Figure } from '#bench/figure.ts'

async function signInPage(): Promise<number> {
  const started = performance.now()
  const program = await openProgram()
  await program.page.locator('input[type=email], #email-input').first().waitFor()
  const took = performance.now() - started
  await program.stop()
  return took
}

async function emptyWindow(): Promise<number> {
  const profile = mkdtempSync(join(tmpdir(), 'varnok-empty-'))
  const started = performance.now()
  const context = await chromium.launchPersistentContext(profile, { executablePath: findBrowser() ?? '' })
  await (context.pages()[0] ?? (await context.newPage())).goto('data:text/html,<input>')
  const took = performance.now() - started
  await context.close()
  rmSync(profile, { recursive: true, force: true, maxRetries: 5 })
  return took
}

export default async function measure(): Promise<Figure[]> {
  return [
    { name: 'start to a usable sign-in page', value: await ratio(5, signInPage, emptyWindow), atMost: 2 },
  ]
}
