// Opens the browser edition for a test: a browser with a profile of its own that trusts the sandbox's certificate.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, firefox, type Browser, type BrowserContext } from 'playwright-core'
import { ADDRESS_BAR_PAGES, findBrowser } from '#electron-local/browser.ts'
import type { SandboxFacts } from '#scripts/sharedSandbox.ts'
import { findHeadlessShell } from '#scripts/systemPackages.ts'

/** Chromium's host rules by which no name leads beyond this machine. */
export const ONLY_THIS_MACHINE = 'MAP *localhost 127.0.0.1, MAP * ~NOTFOUND, EXCLUDE 127.0.0.1'

/** Chromium heeds only the last switch of this name, so this one takes the place of Playwright's. */
export const WITHOUT_FEATURES = `--disable-features=${[
  ...ADDRESS_BAR_PAGES,
  // A page that a test puts in the server's place may reach the sandbox too.
  'LocalNetworkAccessChecks',
  // These features swallow input after a navigation, or work in the background.
  'PaintHolding',
  'MediaRouter',
  'NetworkTimeServiceQuerying',
  'OptimizationHints',
  'PreconnectToSearch',
].join()}`

/**
 * Tests start hundreds of pages that live for seconds. So their browser does without optimised code, which pays only
 * later, and without windows of its own. Benchmarks and pictures get the browser as users have it.
 */
export const isThrifty = process.env.VITEST === 'true'

export const THRIFT = isThrifty
  ? ['--disable-gpu', '--js-flags=--no-maglev --no-turbofan --no-wasm-dynamic-tiering --no-wasm-tier-up']
  : []

export const browserForPages = (): string => (isThrifty && findHeadlessShell()) || (findBrowser() ?? '')

/** How long a test waits for a page: on a very busy machine, one may not answer for half a minute after a sign-in. */
export const PATIENCE = 60_000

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
    executablePath: browserForPages(),
    baseURL: browserAddress,
    args: [
      `--ignore-certificate-errors-spki-list=${certificateHash}`,
      `--host-resolver-rules=${ONLY_THIS_MACHINE}`,
      '--allow-loopback-in-peer-connection',
      WITHOUT_FEATURES,
      ...THRIFT,
    ],
  })
  context.setDefaultTimeout(PATIENCE)
  return {
    context,
    async close() {
      await context.close()
      rmSync(profile, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}

/** Starts Firefox with a camera and a microphone that it makes up, and that pages get without a question. */
export const launchFirefox = (): Promise<Browser> =>
  firefox.launch({
    // This is Firefox as it is installed: Playwright's own is patched.
    channel: 'moz-firefox',
    executablePath: join(import.meta.dirname, 'firefox/bridge.ts'),
    firefoxUserPrefs: {
      'media.navigator.streams.fake': true,
      'media.navigator.permission.disabled': true,
      'media.peerconnection.ice.loopback': true,
      // No name leads beyond this machine. Firefox also doesn't hide its addresses behind names, since it would ask the
      // local network for them.
      'network.dns.forceResolve': '127.0.0.1',
      'media.peerconnection.ice.obfuscate_host_addresses': false,
    },
  })
