import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { customers, overTheLine } from '#sandbox/company/outsiders.ts'
import { startSandbox } from '#sandbox/index.ts'
import { TestClient } from '#sandbox/testClient.ts'
import type { Sandbox } from '#sandbox/types.ts'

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

test('a call that ends enters the history with its contact, and counts where nobody took it', async () => {
  const email = 'tomasz@larkfield.test'
  const tomasz = await TestClient.signIn(sandbox, email)
  sandbox.control.calls.ring(email, { from: overTheLine(customers.marcus) }).hangUp()
  const { call } = await tomasz.next('event_call_history')
  expect(call).toMatchObject({
    direction: 2,
    duration: 0,
    contact_info: { source: 'crm', name: 'Marcus Bell' },
  })
  expect(await tomasz.next('event_missed_calls_count')).toMatchObject({ missed_calls_count: 2 })

  // The phones of Amara and Tomasz ring for their group, and he takes the call.
  const priya = await TestClient.signIn(sandbox, 'priya@larkfield.test')
  priya.send({ action: 'call', device: 1, number: '601' })
  await priya.next('event_call_started')
  await vi.waitFor(() => sandbox.control.calls.answerDeskPhone(email))
  sandbox.control.calls.hangUp(email)
  expect(await tomasz.next('event_call_history')).toMatchObject({
    call: { direction: 0, remoteNumber: '202' },
  })
  // Amara isn't there: her phone answers by itself.
  priya.send({ action: 'call', device: 1, number: '103' })
  await vi.waitFor(() =>
    expect(sandbox.control.calls.of('amara@larkfield.test')).toMatchObject([{ state: 3 }]),
  )
  sandbox.control.calls.hangUp('amara@larkfield.test')
  const history = { action: 'cmd_get_call_history', last_fetch: 0, limit: 200 }
  expect(await tomasz.ask(history)).toMatchObject({ calls: { length: 77 }, missed_calls_count: 2 })
  const amara = await TestClient.signIn(sandbox, 'amara@larkfield.test')
  expect(await amara.ask(history)).toMatchObject({ calls: { length: 75 }, missed_calls_count: 1 })

  sandbox.control.calls.ring(email, { from: '0012025550164' }).hangUp()
  expect(await tomasz.next('event_call_history')).toMatchObject({
    call: { contact_info: { source: 'plm', name: 'Billing Desk' } },
  })
})
