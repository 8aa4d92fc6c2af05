// What the browser edition loads before anybody can sign in, and how soon something is to be seen.
import assert from 'node:assert/strict'
import { cpSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { BrowserContext, Page } from 'playwright-core'
import { openBrowser } from '#e2e/browser.ts'
import { startSandbox } from '#sandbox/index.ts'
import type { Sandbox } from '#sandbox/types.ts'
import { median, ratio, type Figure } from '#bench/figure.ts'

/** Milliseconds from asking for a page to its first text. */
async function firstText(page: Page, path: string): Promise<number> {
  await page.goto(path)
  const paint = await page.waitForFunction(
    () => performance.getEntriesByName('first-contentful-paint')[0]?.startTime,
  )
  return (await paint.jsonValue()) ?? Infinity
}

/** Measures with a new profile each time: what a first visit fetches is what counts. */
async function visit<Result>(sandbox: Sandbox, measure: (context: BrowserContext) => Promise<Result>) {
  const browser = await openBrowser(sandbox)
  const result = await measure(browser.context)
  await browser.close()
  return result
}

async function signInPage(context: BrowserContext): Promise<{ paintMs: number; scriptKb: number }> {
  const page = await context.newPage()
  const paintMs = await firstText(page, '/login')
  await page.locator('#email-input').waitFor()
  // Only scripts from before the form is usable count: behind it the engines begin to load. The texts are left aside.
  const bytes = await page.evaluate(() => {
    const usable = performance.getEntriesByName('engines-wanted')[0]?.startTime ?? Infinity
    return (performance.getEntriesByType('resource') as PerformanceResourceTiming[])
      .filter(({ name, startTime }) => name.endsWith('.js') && !name.includes('/en-') && startTime < usable)
      .reduce((sum, { encodedBodySize }) => sum + encodedBodySize, 0)
  })
  assert.ok(bytes > 0, 'No script was counted')
  return { paintMs, scriptKb: bytes / 1024 }
}

/** The least that a page with a text can take from the same server. */
async function plainPage(context: BrowserContext): Promise<number> {
  const page = await context.newPage()
  const paintMs = await firstText(page, '/plain.html')
  assert.equal(await page.locator('body').innerText(), 'One line')
  return paintMs
}

export default async function measure(): Promise<Figure[]> {
  const pages = mkdtempSync(join(tmpdir(), 'pages-bench-'))
  cpSync(join(import.meta.dirname, '../dist/pages'), pages, { recursive: true })
  writeFileSync(join(pages, 'plain.html'), 'One line')
  const sandbox = await startSandbox({ pages })
  const sizes: number[] = []
  const paint = await ratio(
    5,
    async () => {
      const { paintMs, scriptKb } = await visit(sandbox, signInPage)
      sizes.push(scriptKb)
      return paintMs
    },
    () => visit(sandbox, plainPage),
  )
  await sandbox.close()
  rmSync(pages, { recursive: true })
  return [
    { name: 'first text of the sign-in page, against a page of one line', value: paint },
    {
      name: 'compressed scripts before the sign-in form can be used',
      value: median(sizes),
      unit: 'KB',
      atMost: 200,
    },
  ]
}
