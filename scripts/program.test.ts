import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tryElectron } from '#scripts/program.ts'

test.skipIf(process.platform === 'win32')('a binary that aborts is found out, with its reason', () => {
  const folder = mkdtempSync(join(tmpdir(), 'binary-'))
  const binary = join(folder, 'electron')
  writeFileSync(binary, '#!/bin/sh\necho "The sandbox helper is not set-uid" >&2\nkill -KILL $$', {
    mode: 0o755,
  })
  expect(tryElectron(binary)).toBe('The sandbox helper is not set-uid')
  expect(tryElectron(process.execPath)).toBe('')
  rmSync(folder, { recursive: true })
})
