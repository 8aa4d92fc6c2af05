// `npm run e2e -- e2e/AREA/NAME.test.ts [-t "a test's name"]`: builds what has changed and runs those end-to-end tests.
import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { buildIfChanged } from '#scripts/build.ts'

await buildIfChanged()
const vitest = join(import.meta.dirname, '../node_modules/vitest/vitest.mjs')
const { status } = spawnSync(process.execPath, [vitest, 'run', '--project=e2e', ...process.argv.slice(2)], {
  stdio: 'inherit',
})
process.exit(status ?? 1)
