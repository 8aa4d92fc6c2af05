import { expect, onTestFinished, test, vi } from 'vitest'
import { DEFAULT_TENANT } from '#ui/contacts/contacts.wire.ts'
import { IDENTITY_HEADER, MetricsPath, type MetricsAnswers } from '#ui/dashboards/metrics.wire.ts'
import { findPerson } from '#sandbox/control/callers.ts'
import { Pbx } from '#sandbox/pbx.ts'
import { partyOf } from '#sandbox/telephony/callees.ts'
import { dial } from '#sandbox/telephony/dialPlan.ts'
import { RINGING_MS } from '#sandbox/telephony/legs/simulatedPhone.ts'
import { offHook } from '#sandbox/telephony/offHook.ts'
import { metrics } from './metrics.ts'

function open(mailbox = 'samuel') {
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval', 'Date'], now: new Date(2026, 4, 4, 15) })
  const pbx = new Pbx([metrics], () => undefined)
  onTestFinished(() => {
    pbx.exchange.close()
    vi.useRealTimers()
  })
  const person = findPerson(pbx, `${mailbox}@larkfield.test`)
  const ask = async (path: string, query = '', uuid = person.userId): Promise<Response> => {
    const identity = Buffer.from(JSON.stringify({ extid: Number(person.extension), uuid })).toString('base64')
    const request = new Request(`https://pbx${path}?${query}`, { headers: { [IDENTITY_HEADER]: identity } })
    return await pbx.rest.get(`/${DEFAULT_TENANT}${path}`)!(request, person)
  }
  const read = async <Path extends keyof MetricsAnswers>(path: Path, query?: string) =>
    (await (await ask(path, query)).json()) as MetricsAnswers[Path]
  const call = (number: string, to: string) => {
    const leg = offHook(pbx.exchange, { number, name: '' }, partyOf(person))
    dial(pbx.exchange, leg, to)
    return leg
  }
  return { pbx, ask, read, call }
}

test('all figures add up, for one group and for all', async () => {
  const { pbx, read, call } = open()
  const { agents } = pbx.centre
  for (const agent of agents.all.slice(0, 2)) agents.login(agent)

  const callers = ['1', '2', '3', '4'].map((number) => call(`001202555010${number}`, '602'))
  callers[3]!.end()
  call('0012025550105', '501')
  vi.advanceTimersByTime(RINGING_MS)
  const busy = pbx.exchange.hintOf(findPerson(pbx, 'nora@larkfield.test'))
  expect(busy).toBeGreaterThan(0)

  const { calls } = await read(MetricsPath.ERG_CALLS, 'erg_id=Sales')
  const all = await read(MetricsPath.ERGS)
  const sales = await read(MetricsPath.ERGS, 'erg_id=Sales')
  expect(calls.map(({ caller_number }) => caller_number.at(-1))).toEqual(['1', '2', '3'])
  const waiting = calls.filter(({ status }) => status === 'waiting')
  expect(sales).toEqual({
    waiting_calls: waiting.length,
    members: { logged_in: 3, on_call: 3 - waiting.length, idle: waiting.length, online: 3 },
  })
  // Two of the workshop's three have logged in.
  expect(all.members.logged_in).toBe(5)
  const members = Object.values(await read(MetricsPath.ERG_MEMBERS))
  expect(members).toHaveLength(6)

  vi.advanceTimersByTime(130_000)
  for (const caller of callers) caller.end()
  const day = await read(MetricsPath.ERG_DAY, 'aggregate=daily')
  const ofMembers = await read(MetricsPath.MEMBERS_DAY, 'aggregate=daily')
  const answered = ofMembers.members_calls.reduce((sum, { answered_calls }) => sum + answered_calls, 0)
  expect(day.completed).toBe(day.answered + day.abandoned)
  expect(day.answered).toBe(answered)
  expect(day.answered).toBeGreaterThan(20)

  const queue = await read(MetricsPath.QUEUES)
  expect(queue.members).toMatchObject({ logged_in: 2, paused: 0 })
})

test.each([
  ['another’s identity', MetricsPath.ERGS, '', 'somebody', 400],
  ['a month', MetricsPath.ERG_DAY, 'aggregate=monthly', undefined, 400],
  ['a group that is not enhanced', MetricsPath.ERGS, 'erg_id=Reception', undefined, 404],
  ['a foreign queue', MetricsPath.QUEUES, 'queue_id=Orders', undefined, 404],
])('%s is refused', async (_, path, query, uuid, status) => {
  expect((await open().ask(path, query, uuid)).status).toBe(status)
})
