// `npm run bench [name …]`: runs the benchmarks in bench/ one after another and prints their figures.
import { globSync } from 'node:fs'
import { basename, join } from 'node:path'
import { buildIfChanged } from '#scripts/build.ts'
import { ensureSystemPackages } from '#scripts/systemPackages.ts'
import type { Figure } from '#bench/figure.ts'

const folder = join(import.meta.dirname, '../bench')
const wanted = process.argv.slice(2)

if (!ensureSystemPackages({ display: false })) process.exit(1)
await buildIfChanged()

let tooSlow = 0
for (const file of globSync('*.bench.ts', { cwd: folder }).sort()) {
  const name = basename(file, '.bench.ts')
  if (wanted.length > 0 && !wanted.includes(name)) continue
  const { default: measure } = (await import(join(folder, file))) as { default: () => Promise<Figure[]> }
  for (const figure of await measure()) {
    const unit = figure.unit ? ` ${figure.unit}` : ' ×'
    const limit = figure.atMost === undefined ? '' : `  (at most ${figure.atMost}${unit})`
    const over = figure.atMost !== undefined && !(figure.value <= figure.atMost)
    if (over) tooSlow++
    const verdict = figure.atMost === undefined ? ' ' : over ? '✗' : '✓'
    console.log(`${verdict} ${name}: ${figure.name}: ${figure.value.toFixed(2)}${unit}${limit}`)
  }
}
process.exit(tooSlow === 0 ? 0 : 1)
