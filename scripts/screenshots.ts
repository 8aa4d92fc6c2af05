// `npm run screenshots -- sign-in`: pictures of a screen in the three themes, wide and small, into .run/screenshots/.
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { openProgram } from '#e2e/program.ts'
import { screens } from '#e2e/screens.ts'
import { buildIfChanged } from '#scripts/build.ts'
import { joinSandbox } from '#scripts/sharedSandbox.ts'

const themes = ['Light', 'Dark', 'Navy Blue']
const sizes = [
  { name: 'wide', width: 1280, height: 800 },
  { name: 'small', width: 854, height: 550 },
]
const folder = join(import.meta.dirname, '../.run/screenshots')
const wanted = process.argv.slice(2)
const unknown = wanted.filter((name) => !(name in screens))
if (unknown.length > 0) {
  console.error(`No screen "${unknown.join('", "')}". There are: ${Object.keys(screens).join(', ')}`)
  process.exit(1)
}

await buildIfChanged()
mkdirSync(folder, { recursive: true })
const sandbox = await joinSandbox()
await Promise.all(
  themes.map(async (theme) => {
    const program = await openProgram({ sandbox })
    const { page } = program
    await page.evaluate((value) => localStorage.setItem('settings-theme', value), theme)
    await page.reload()
    for (const [name, open] of Object.entries(screens)) {
      if (wanted.length > 0 && !wanted.includes(name)) continue
      await open(page, sandbox)
      for (const size of sizes) {
        await page.setViewportSize(size)
        const file = join(folder, `${name}-${theme.toLowerCase().replace(' ', '-')}-${size.name}.png`)
        await page.screenshot({ path: file, animations: 'disabled' })
        console.log(file)
      }
    }
    await program.stop()
  }),
)
sandbox.leave()
process.exit()
