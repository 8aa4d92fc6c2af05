import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { OLDEST_BROWSERS } from '#scripts/buildSettings.ts'

test('administrators are told of the oldest browsers for which the pages are built', () => {
  const told = readFileSync(join(import.meta.dirname, '../docs/administrators.md'), 'utf8')
  const [, chrome, firefox, safari] =
    /Chrome or Edge (\S+), Firefox (\S+) or Safari (\d+\.\d+)/.exec(told) ?? []
  expect(OLDEST_BROWSERS).toEqual([
    `chrome${chrome}`,
    `edge${chrome}`,
    `firefox${firefox}`,
    `safari${safari}`,
    `ios${safari}`,
  ])
})
