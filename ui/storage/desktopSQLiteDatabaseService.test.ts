import '#ui/testing/page.ts'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, describe, expect, test, vi } from 'vitest'
import { databaseHost } from '#e2e/storage/databaseHost.ts'
import { DesktopSQLiteDatabaseService } from '#ui/storage/desktopSQLiteDatabaseService.ts'
import { contract } from '#ui/storage/testing/contract.ts'

vi.spyOn(console, 'debug').mockReturnValue()

const folder = mkdtempSync(join(tmpdir(), 'store-'))
afterAll(() => rmSync(folder, { recursive: true }))

let stores = 0
async function openStore(name = `store-${++stores}.db`, host = databaseHost(folder)) {
  const store = new DesktopSQLiteDatabaseService(name, host)
  await store.initialize()
  return store
}

describe('the contract', () => {
  test.each(Object.entries(contract))('%s', async (_, { run, gives }) => {
    expect(await run(await openStore())).toEqual(gives)
  })
})
