// What the contact centre's web service answers, as the page reads it.
import '#ui/testing/store.ts'
import { expect, test, vi } from 'vitest'
import { fetchFromService, useConnection } from '#ui/contactCentre/engine/client/service.ts'

test.each([
  [
    'GET statistics/mine',
    { carried_over: 2, conversations_per_queue: [{ queue_id: 'live_chat' }] },
    { carriedOver: 2, conversationsPerQueue: [{ queueId: 'live_chat' }] },
  ],
  ['POST statistics/queues', { live_chat: { avg_wait_time: 9 } }, { live_chat: { avgWaitTime: 9 } }],
] as const)('%s', async (action, sent, read) => {
  vi.stubGlobal('fetch', () => Promise.resolve(Response.json(sent)))
  useConnection({ client: {} as never, domain: 'pbx.test', token: '' })
  expect(await fetchFromService(action, {} as never)).toEqual(read)
})
