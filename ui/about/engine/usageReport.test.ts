// @vitest-environment happy-dom
// When the usage report goes out, and what it says.
import '#ui/testing/store.ts'
import { createHash } from 'node:crypto'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { sendReport } from '#ui/about/engine/usageReport.ts'
import { CorvaneInfo } from '#ui/state/root/corvaneInfo.ts'
import { session } from '#ui/state/session/session.ts'
import { commit } from '#ui/state/store.ts'

const DAY = 86_400_000
const KEY = 'counter-report-timestamp-nora'

function answerWith(...statuses: number[]) {
  const fetch = vi.fn((_address: string, _request: { body: string }) =>
    Promise.resolve(new Response(null, { status: statuses.shift() })),
  )
  vi.stubGlobal('fetch', fetch)
  return fetch
}

beforeEach(() => {
  localStorage.clear()
  vi.setSystemTime(10 * DAY)
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test.each([
  [String(9 * DAY), 0],
  [String(9 * DAY - 1), 2],
  ['no number', 2],
])('with the stored time %s, %i requests go out', async (stored, requests) => {
  localStorage.setItem(KEY, stored)
  const fetch = answerWith(200, 200)
  await sendReport('nora')
  expect(fetch).toHaveBeenCalledTimes(requests)
})

test.each([
  [500, 200, String(10 * DAY)],
  [204, 500, null],
])('after the answers %i and %i the stored time is %s', async (v2, v3, stored) => {
  answerWith(v2, v3)
  await sendReport('nora')
  expect(localStorage.getItem(KEY)).toBe(stored)
})

test('a report is of whoever began it, with its members in the order of the wire', async () => {
  const fetch = answerWith(200, 200)
  commit('SET_CORVANE_INFO', new CorvaneInfo('8.1', '7.4', 'abc', '200', 'lark'))
  session.currentUserExt = '101'
  const sent = sendReport('nora')
  session.currentUserExt = '102'
  await sent
  const [v2 = {}, v3 = {}] = fetch.mock.calls.map(([, { body }]) => JSON.parse(body) as object)
  expect(v2).toMatchObject({
    hash: createHash('sha256').update('lark-200101').digest('hex'),
    cvproxy_api: '7.4',
  })
  expect(Object.keys(v2).join()).toBe(
    'brand,build,version,commit,edition,hash,license,os,device,corvane_version,platform,cvproxy_api,valid',
  )
  expect(Object.keys(v3).join()).toBe(
    'user_id,client_type,edition,os,os_friendly,version,corvane_version,cvproxy_api_version,brand,license,tenant,commit',
  )
})
