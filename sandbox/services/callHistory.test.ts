import { afterAll, beforeAll, expect, test } from 'vitest'
import { startSandbox } from '../index.ts'
import { TestClient } from '../testClient.ts'
import type { Sandbox } from '../types.ts'

let sandbox: Sandbox
beforeAll(async () => {
  sandbox = await startSandbox()
})
afterAll(() => sandbox.close())

test('a history is sent once, its missed calls are seen on every device, and cleared it is empty', async () => {
  const [desk, mobile] = await Promise.all(
    [1, 2].map(() => TestClient.signIn(sandbox, 'nora@larkfield.test')),
  )
  const fetch = (lastFetch: unknown) =>
    desk!.ask({ action: 'cmd_get_call_history', last_fetch: lastFetch, limit: 5 })
  const first = await fetch(0)
  expect(first).toMatchObject({ calls: { length: 5 }, missed_calls_count: 1, last_deleted: 0 })
  expect(await fetch(first.sync_timestamp)).toMatchObject({ calls: [] })

  desk!.send({ action: 'cmd_call_history_seen' })
  expect(await mobile!.next('event_missed_calls_count')).toMatchObject({ missed_calls_count: 0 })

  await desk!.ask({ action: 'cmd_clear_call_history' })
  const { calls, last_deleted: lastDeleted } = await fetch(0)
  expect(calls).toEqual([])
  expect(lastDeleted).toBeGreaterThanOrEqual(Number(first.sync_timestamp))
})
