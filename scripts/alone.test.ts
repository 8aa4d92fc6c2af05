import { execFile } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { expect, onTestFinished, test } from 'vitest'

test('of two processes the later one waits, also for one that is killed in the middle', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'alone-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const log = join(folder, 'log')
  const run = (name: string, end: string) => {
    const script = `
      const { appendFileSync: write } = await import('node:fs')
      const { alone } = await import(${JSON.stringify(join(import.meta.dirname, 'alone.ts'))})
      await alone(${JSON.stringify(join(folder, 'lock'))}, async () => {
        write(${JSON.stringify(log)}, '${name} in ')
        await new Promise((resolve) => setTimeout(resolve, 100))
        write(${JSON.stringify(log)}, '${name} out ')
        ${end}
      })`
    return promisify(execFile)(process.execPath, ['--input-type=module', '-e', script]).catch(() => undefined)
  }
  await Promise.all([run('a', "process.kill(process.pid, 'SIGKILL')"), run('b', ''), run('c', '')])
  expect(readFileSync(log, 'utf8')).toMatch(/^(?:(\w) in \1 out ){3}$/)
})
