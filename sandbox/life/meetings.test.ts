import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Person } from '#sandbox/company/company.ts'
import type { RunningMeeting } from '#sandbox/meetings/running.ts'
import { Pbx } from '#sandbox/pbx.ts'
import { meetingLife } from './meetings.ts'

let pbx: Pbx
let nora: Person
beforeEach(() => {
  vi.useFakeTimers()
  pbx = new Pbx([meetingLife], () => undefined)
  nora = pbx.company.findAccount('nora@larkfield.test')!
})
afterEach(() => void vi.useRealTimers())

const find = (number: string): RunningMeeting =>
  pbx.meetings.running(pbx.meetings.byNumber(number)?.id ?? '')!
const played = ({ attendees }: RunningMeeting) =>
  [...attendees.values()].filter(({ acting }) => acting).map(({ record }) => record.name)

test('the organizer of 4711 answers and does what is asked, and the meeting begins again after its end', () => {
  const round = find('4711')
  const user = pbx.meetings.admit(round, nora)
  const earlier = round.lines.length
  const ask = (body: string) => {
    round.write(user, { body })
    vi.advanceTimersByTime(1000)
    return round.lines.at(-1)
  }
  expect(earlier).toBe(7)
  expect(ask('Good morning')).toMatchObject({ from: round.attendees.keys().next().value })
  expect(ask('hand')).toMatchObject({ header: { name: 'raise_hand', value: 'raise_hand' } })
  expect(ask('Hand ')).toMatchObject({ header: { value: 'lower_hand' } })
  ask('share')
  ask('mute me')
  expect([...round.attendees.values()].filter(({ acting }) => acting?.sharesScreen)).toHaveLength(1)
  expect(user.audio).toMatchObject({ mute: true, muted_by: expect.any(String) as unknown })

  ask('end')
  expect(pbx.meetings.byNumber('4711')?.status).toBe(2)
  vi.advanceTimersByTime(3000)
  expect(find('4711')).not.toBe(round)
  expect(played(find('4711'))).toHaveLength(6)
})

test('4799 waits for its organizer again after each time that she has held it', () => {
  const { meetings } = pbx
  const held = meetings.byNumber('4799')!
  meetings.start(held)
  meetings.end(held)
  vi.advanceTimersByTime(3000)
  expect(meetings.byNumber('4799')).toMatchObject({ status: 0, host_extension: '101' })
})

test('whoever is called to a meeting comes after a while, unless they come by themselves or it is over', () => {
  const { meetings } = pbx
  const meeting = meetings.add(nora, {
    name: 'Budget',
    utc_date_time: '2031-03-05 14:30:00',
    participants: [{ extension: '103', role: 10 }],
  })
  const line = {} as never
  const link = { person: nora, line, address: new URL('https://pbx.test'), send: () => undefined }
  meetings.links.add(link)
  meetings.start(meeting, link)
  expect(played(meetings.running(meeting.id)!)).toEqual([])
  vi.advanceTimersByTime(5000)
  expect(played(meetings.running(meeting.id)!)).toEqual(['Amara Okonkwo'])
  meetings.call(meeting, ['102'])
  meetings.end(meeting)
  vi.advanceTimersByTime(5000)
  expect(meeting.participants).toHaveLength(2)
})
