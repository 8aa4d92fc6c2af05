// `npm run screenshots -- sign-in [--theme dark] [--size wide] [--lang de-CH]`: pictures of screens, into .run/screenshots/.
// Without a name it takes all screens; without options, every theme and both sizes, in English and German. It prints
// what axe finds, raw keys and cut texts, and fails if there are any.
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { parseArgs } from 'node:util'
import type { Page } from 'playwright-core'
import { violations } from '#e2e/axe.ts'
import { faultyTexts, showLanguage, showTheme, THEME_CLASSES } from '#e2e/looks.ts'
import { loadScreens, type Screen } from '#e2e/screens.ts'
import { closeSharedBrowser, Stage } from '#e2e/stage.ts'
import { buildIfChanged } from '#scripts/build.ts'

/** Columns fold, and menus find their new place, a moment after the window has changed. */
const SETTLING_MS = 400

const folder = join(import.meta.dirname, '../.run/screenshots')
const many = { type: 'string', multiple: true } as const
const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: { theme: many, size: many, lang: many },
})

/** The wanted entries of a table, or all. */
function pick<Value>(table: Record<string, Value>, wanted: string[] = []): [string, Value][] {
  const unknown = wanted.filter((name) => !(name in table))
  if (unknown.length > 0) {
    console.error(`No "${unknown.join('", "')}". There are: ${Object.keys(table).join(', ')}`)
    process.exit(1)
  }
  return Object.entries(table).filter(([name]) => wanted.length === 0 || wanted.includes(name))
}

const screens = pick(await loadScreens(), positionals)
const themes = pick(THEME_CLASSES, values.theme)
const sizes = pick({ wide: { width: 1280, height: 800 }, small: { width: 854, height: 550 } }, values.size)
const languages = values.lang ?? ['en', 'de-CH']

/** Takes the screen in every look, and gives each fault with the first look that showed it. */
async function takePictures(name: string, page: Page): Promise<Map<string, string>> {
  const faults = new Map<string, string>()
  // Axe takes seconds, so it sees each theme once.
  const checked = new Set<string>()
  // A small window has the one size that the host gave it.
  const isSmallWindow = !page.viewportSize() && (await page.evaluate(() => innerWidth < 700))
  for (const [sizeName, size] of isSmallWindow ? [['window', null] as const] : sizes) {
    if (size) {
      await page.setViewportSize(size)
      await setTimeout(SETTLING_MS)
    }
    for (const language of languages) {
      await showLanguage(page, language)
      for (const [theme, themeClass] of themes) {
        await showTheme(page, themeClass)
        const look = `${theme}-${sizeName}-${language}`
        await page.screenshot({ path: join(folder, `${name}-${look}.png`), animations: 'disabled' })
        const found = await faultyTexts(page, language)
        if (!checked.has(theme)) found.push(...(await violations(page)))
        checked.add(theme)
        for (const fault of found) if (!faults.has(fault)) faults.set(fault, look)
      }
    }
  }
  return faults
}

/** A sign-in costs seconds, so each screen is reached once and changes its look in place. */
async function visit(name: string, reach: Screen): Promise<void> {
  const stage = await Stage.open()
  try {
    const faults = await takePictures(name, await reach(stage))
    console.log(join(folder, `${name}-*.png`))
    for (const [fault, look] of faults) console.log(`  ${look}: ${fault}`)
    if (faults.size > 0) process.exitCode = 1
  } catch (error) {
    console.error(`${name}:`, error)
    process.exitCode = 1
  } finally {
    await stage.close()
  }
}

await buildIfChanged()
// Two screens are visited at a time: each of the two workers takes the next one that is left.
const left = screens.values()
await Promise.all(
  [1, 2].map(async () => {
    for (const [name, reach] of left) await visit(name, reach)
  }),
)
await closeSharedBrowser()
process.exit()
