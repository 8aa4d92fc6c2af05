// Finds what keeps people from reading or using a page, as far as a machine can tell.
import type { AxeResults } from 'axe-core'
import axe from 'axe-core'
import type { Page } from 'playwright-core'

/** One line for each element that breaks a rule: `expect(await violations(page)).toEqual([])`. */
export async function violations(page: Page, part = 'body'): Promise<string[]> {
  await page.evaluate(`if (!window.axe) { ${axe.source} }`)
  // The rules look at a page whose fades have ended: half-way through one, no text has its contrast.
  await page.waitForFunction(() =>
    document
      .getAnimations()
      .every(
        ({ playState, effect }) => playState !== 'running' || effect?.getTiming().iterations === Infinity,
      ),
  )
  // Rules that pass are only counted: to describe them takes longer than the rules themselves.
  const results = await page.evaluate<AxeResults>(
    `axe.run(${JSON.stringify(part)}, { resultTypes: ['violations'] })`,
  )
  return results.violations.flatMap(({ id, nodes }) =>
    nodes.map(({ html }) => `${id}: ${html.slice(0, 200)}`),
  )
}
