// `npm run screenshots -- sign-in [--theme dark] [--size wide] [--lang de]`: pictures of screens, into .run/screenshots/.
// Without a name it takes all screens; without options, every theme and both sizes.
import { join } from 'node:path'
import { parseArgs } from 'node:util'
import { loadScreens, type Screen } from '#e2e/screens.ts'
import { closeSharedBrowser, Stage } from '#e2e/stage.ts'
import { buildIfChanged } from '#scripts/build.ts'

const folder = join(import.meta.dirname, '../.run/screenshots')
const many = { type: 'string', multiple: true } as const
const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: { theme: many, size: many, lang: { type: 'string' } },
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
const themes = pick({ light: 'Light', dark: 'Dark', 'navy-blue': 'Navy Blue' }, values.theme)
const sizes = pick({ wide: { width: 1280, height: 800 }, small: { width: 854, height: 550 } }, values.size)

async function takePictures(name: string, reach: Screen, theme: string): Promise<void> {
  const stage = await Stage.open()
  try {
    const storage = { 'settings-theme': theme, ...(values.lang && { 'settings-lang': values.lang }) }
    const page = await reach(stage, { storage })
    // A small window has the one size that the host gave it.
    const isSmallWindow = !page.viewportSize() && (await page.evaluate(() => innerWidth < 700))
    for (const [sizeName, size] of isSmallWindow ? [['window', null] as const] : sizes) {
      if (size) await page.setViewportSize(size)
      const path = join(folder, `${[name, sizeName, values.lang].filter(Boolean).join('-')}.png`)
      await page.screenshot({ path, animations: 'disabled' })
      console.log(path)
    }
  } catch (error) {
    console.error(`${name}:`, error)
    process.exitCode = 1
  } finally {
    await stage.close()
  }
}

await buildIfChanged()
for (const [name, reach] of screens)
  await Promise.all(themes.map(([short, theme]) => takePictures(`${name}-${short}`, reach, theme)))
await closeSharedBrowser()
process.exit()
