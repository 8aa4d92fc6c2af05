// `npm test`: everything that must hold before a change lands. What can run side by side does.
import { spawn } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { ensureSystemPackages } from '#scripts/systemPackages.ts'

const root = join(import.meta.dirname, '..')
const reports = join(root, '.run/reports')

interface Outcome {
  passed: number
  failed: number
}

interface VitestReport {
  numPassedTests: number
  numFailedTests: number
}

/** Runs one of the installed tools; its output appears when it is done, so that runs side by side stay readable. */
function run(title: string, tool: string, args: string[]): Promise<Outcome> {
  const started = performance.now()
  return new Promise((resolve) => {
    const child = spawn(join(root, 'node_modules/.bin', tool), args, {
      cwd: root,
      env: { ...process.env, FORCE_COLOR: process.env.CI ? '0' : '1' },
      shell: process.platform === 'win32',
    })
    let output = ''
    child.stdout.on('data', (text: Buffer) => (output += text.toString()))
    child.stderr.on('data', (text: Buffer) => (output += text.toString()))
    child.on('close', (code) => {
      const seconds = ((performance.now() - started) / 1000).toFixed(1)
      console.log(`${code === 0 ? '✓' : '✗'} ${title} (${seconds} s)`)
      if (code !== 0) console.log(output.trimEnd())
      resolve({ passed: code === 0 ? 1 : 0, failed: code === 0 ? 0 : 1 })
    })
  })
}

async function runTests(project: 'unit' | 'e2e'): Promise<Outcome> {
  const report = join(reports, `${project}.json`)
  const args = [
    'run',
    '--project',
    project,
    '--reporter=default',
    '--reporter=json',
    `--outputFile.json=${report}`,
  ]
  const { failed } = await run(project === 'unit' ? 'Unit tests' : 'End-to-end tests', 'vitest', args)
  if (!existsSync(report)) return { passed: 0, failed: 1 }
  const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(report, 'utf8')) as VitestReport
  // A file that doesn't load fails the run without a failed test.
  return { passed: numPassedTests, failed: Math.max(numFailedTests, failed) }
}

if (!ensureSystemPackages({ display: true })) process.exit(1)
rmSync(reports, { recursive: true, force: true })
mkdirSync(reports, { recursive: true })

const checks = [
  run('Format', 'prettier', ['--check', '.']),
  run('Lint', 'eslint', ['.']),
  run('Types of the pages', 'vue-tsc', ['-p', 'ui']),
  run('Types of everything else', 'tsc', ['-p', '.']),
]
const outcomes = await Promise.all([run('Build', 'node', ['scripts/build.ts']), runTests('unit')])
// The checks may take longer; they don't disturb the running program.
if (existsSync(join(root, 'dist/.sources'))) outcomes.push(await runTests('e2e'))
outcomes.push(...(await Promise.all(checks)))

const passed = outcomes.reduce((sum, outcome) => sum + outcome.passed, 0)
const failed = outcomes.reduce((sum, outcome) => sum + outcome.failed, 0)
console.log(`${passed} passed, ${failed} failed`)
process.exit(failed === 0 ? 0 : 1)
