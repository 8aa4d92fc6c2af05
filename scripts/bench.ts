// `npm run bench [name …]`: runs the benchmarks in bench/ one after another and prints their figures.
import { globSync } from 'node:fs'
import { basename, join } from 'node:path'
import { buildIfChanged } from '#scripts/build.ts'
import { ensureSystemPackages } from '#scripts/systemPackages.ts'
import type { Figure } from '#bench/figure.ts'

const folder = join(import.meta.dirname, '../bench')
const names = globSync('*.bench.ts', { cwd: folder })
  .map((file) => basename(file, '.bench.ts'))
  .sort()
const wanted = process.argv.slice(2)
const unknown = wanted.filter((name) => !names.includes(name))
if (unknown.length > 0) {
  console.error(`There is no benchmark ${unknown.join(', ')}. There are: ${names.join(', ')}.`)
  process.exit(1)
}

if (!ensureSystemPackages({ display: false })) process.exit(1)
await buildIfChanged()

let tooSlow = 0
for (const name of wanted.length > 0 ? wanted : names) {
  const { default: measure } = (await import(join(folder, `${name}.bench.ts`))) as {
    default: () => Promise<Figure[]>
  }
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
