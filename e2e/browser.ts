// Opens the browser edition for a test: a browser with a profile of its own that trusts the sandbox's certificate.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type BrowserContext } from 'playwright-core'
import { findBrowser } from '#electron-local/browser.ts'
import type { SandboxFacts } from '#scripts/sharedSandbox.ts'

/** Chromium's host rules by which no name leads beyond this machine. */
export const ONLY_THIS_MACHINE = 'MAP *localhost 127.0.0.1, MAP * ~NOTFOUND, EXCLUDE 127.0.0.1'

export interface WebBrowser {
  context: BrowserContext
  close(): Promise<void>
}

export async function openBrowser({
  certificateHash,
  browserAddress,
}: Pick<SandboxFacts, 'certificateHash' | 'browserAddress'>): Promise<WebBrowser> {
  const profile = mkdtempSync(join(tmpdir(), 'varnok-browser-'))
  const context = await chromium.launchPersistentContext(profile, {
    executablePath: findBrowser() ?? '',
    baseURL: browserAddress,
    args: [
      `--ignore-certificate-errors-spki-list=${certificateHash}`,
      `--host-resolver-rules=${ONLY_THIS_MACHINE}`,
      // A page that a test puts in the server's place may reach the sandbox too.
      '--disable-features=LocalNetworkAccessChecks',
    ],
  })
  return {
    context,
    async close() {
      await context.close()
      rmSync(profile, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}
