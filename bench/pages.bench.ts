// What the browser edition loads before anybody can sign in, and how soon something is to be seen.
import { join } from 'node:path'
import type { BrowserContext } from 'playwright-core'
import { openBrowser } from '#e2e/browser.ts'
import { startSandbox } from '#sandbox/index.ts'
import { median, type Figure } from '#bench/figure.ts'

/** Milliseconds from asking for the page to its first text, and the compressed size of its scripts. */
async function visit(context: BrowserContext): Promise<{ paintMs: number; scriptKb: number }> {
  const page = await context.newPage()
  const sizes: Promise<number>[] = []
  page.on('requestfinished', (request) => {
    if (request.resourceType() === 'script')
      sizes.push(request.sizes().then(({ responseBodySize }) => responseBodySize))
  })
  await page.goto('/login')
  await page.locator('#email-input').waitFor()
  const paintMs = await page.evaluate(
    () => performance.getEntriesByName('first-contentful-paint')[0]?.startTime ?? Infinity,
  )
  const bytes = (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0)
  await page.close()
  return { paintMs, scriptKb: bytes / 1024 }
}

export default async function measure(): Promise<Figure[]> {
  const sandbox = await startSandbox({ pages: join(import.meta.dirname, '../dist/pages') })
  const visits: Awaited<ReturnType<typeof visit>>[] = []
  for (let round = 0; round < 5; round++) {
    // A new profile each time: what a first visit fetches is what counts.
    const browser = await openBrowser(sandbox)
    visits.push(await visit(browser.context))
    await browser.close()
  }
  await sandbox.close()
  return [
    { name: 'first text of the sign-in page', value: median(visits.map((seen) => seen.paintMs)), unit: 'ms' },
    {
      name: 'compressed scripts before the sign-in form can be used',
      value: median(visits.map((seen) => seen.scriptKb)),
      unit: 'KB',
      atMost: 350,
    },
  ]
}
