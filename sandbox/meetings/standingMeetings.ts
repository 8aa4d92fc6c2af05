// The meetings that the demo always has: 4711 runs and is small, 4730 runs and is large, 4799 waits for its organizer.
import { RaiseHandHeaderName as HAND } from '#ui/meetings/media.wire.ts'
import {
  MeetingParticipantRole as Role,
  MeetingStatus,
  type NewMeetingRecord,
} from '#ui/meetings/meetings.wire.ts'
import type { Person } from '#sandbox/company/company.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import type { StoredMeeting } from './meetings.ts'
import { MeetingPath } from './paths.ts'
import type { Attendee, ChatLine, RunningMeeting } from './running.ts'
import { readTime, writeTime } from './times.ts'

const MINUTE = 60_000
const CROWD = 30

export const ROUND_NUMBER = '4711'
const round = { number: ROUND_NUMBER, name: 'Coffee round' }
const assembly = { number: '4730', name: 'All hands' }
const consultation = { number: '4799', name: 'Open consultation' }

/** The extensions of those who are always in 4711, the organizer first. The last one has no camera. */
const ROUND = ['102', '103', '201', '202', '203']
/** The number of a guest who has dialled in. */
const CALLER = '+46 70 174 06 77'

/**
 * For each meeting's number, the function that begins it where it is missing or over, and puts everybody in their
 * places.
 */
export const standingMeetings: ReadonlyMap<string, (pbx: Pbx) => void> = new Map([
  [round.number, openRound],
  [assembly.number, openAssembly],
  [consultation.number, planConsultation],
])

function openRound(pbx: Pbx): void {
  const { meetings } = pbx
  const [host = '', ...others] = ROUND
  const participants = ['101', ...others].map((extension) => ({
    extension,
    role: extension === '103' ? Role.COORGANIZER : Role.REGULAR,
  }))
  const running = open(pbx, find(pbx, round, host, { is_public: 1, participants }))
  const people = ROUND.map((extension) => meetings.admit(running, personOf(pbx, extension)))
  for (const attendee of people) running.act(attendee, { hasCamera: attendee !== people.at(-1) })
  if (running.lines.length === 0) writeEarlierLines(running, people)
  const caller = running.admitGuest('', CALLER)
  running.act(caller, { hasCamera: false })
  running.setAudio(caller, { num: CALLER })
}

/** Has the sandbox play those people of 4711 again who had come in person and have left. */
export function fillRound({ meetings }: Pbx, running: RunningMeeting): void {
  const present = new Set([...running.visits].map(({ name }) => name))
  for (const attendee of running.attendees.values()) {
    const { person, acting, uuid } = attendee
    if (!person || !ROUND.includes(person.extension) || acting || present.has(uuid)) continue
    if (meetings.links.of(person).length === 0) running.act(attendee)
  }
}

function openAssembly(pbx: Pbx): void {
  const { company, meetings } = pbx
  const running = open(pbx, find(pbx, assembly, '201', { is_public: 1 }))
  // Nora (101) isn't played: whoever signs in as her takes part in person.
  const people = company.everybody.filter(({ extension, email }) => email && extension !== '101')
  const colleagues = people.slice(0, CROWD).map((person) => meetings.admit(running, person))
  const guests = Array.from({ length: CROWD - colleagues.length }, (_, at) =>
    running.admitGuest(`visitor${at + 1}@weather.example`, `Visitor ${at + 1}`),
  )
  for (const attendee of [...colleagues, ...guests]) running.act(attendee)
}

function planConsultation(pbx: Pbx): void {
  const { meetings } = pbx
  const waiting = find(pbx, consultation, '101', { is_public: 1 })
  // The meeting may have been running when the demo ended.
  waiting.status = MeetingStatus.NOT_STARTED
  const inAnHour = Date.now() + 60 * MINUTE
  if (readTime(waiting.utc_date_time) < Date.now())
    meetings.change(waiting.id, { utc_date_time: writeTime(inAnHour) })
  meetings.tell(waiting, 'createEvent', { id: waiting.id })
}

function writeEarlierLines(running: RunningMeeting, people: readonly Attendee[]): void {
  const [tomasz, amara, soren, priya] = people
  const said: [Attendee | undefined, Partial<ChatLine>][] = [
    [tomasz, { body: 'Morning! The new rain gauge is on the table.' }],
    [soren, { body: 'It holds 200 mm an hour. Here is the report.' }],
    [soren, { file: { path: `${MeetingPath.FILES}report.pdf`, size: 37_483 } }],
    [priya, { header: { name: HAND, value: HAND } }],
    [priya, { body: 'Does it work in frost?' }],
    [amara, { header: { name: HAND, value: priya?.uuid ?? '' } }],
    [soren, { body: 'With the heater, down to -25 °C.' }],
  ]
  const begun = Date.now() - 20 * MINUTE
  for (const [index, [from, line]] of said.entries())
    if (from) running.write(from, { ...line, at: begun + index * MINUTE })
}

function personOf({ exchange }: Pbx, extension: string): Person {
  const person = exchange.findPerson(extension)
  if (!person) throw new Error('The demo has lost its people')
  return person
}

function find(
  pbx: Pbx,
  { number, name }: { number: string; name: string },
  host: string,
  fields: Partial<NewMeetingRecord>,
): StoredMeeting {
  const { meetings } = pbx
  const known = meetings.byNumber(number)
  if (known && known.status !== MeetingStatus.ENDED) return known
  const utc_date_time = writeTime(Date.now())
  return meetings.add(personOf(pbx, host), { ...fields, number, name, utc_date_time })
}

/** Starts a meeting without calling anybody. */
function open({ meetings }: Pbx, meeting: StoredMeeting): RunningMeeting {
  // The guests of an earlier run don't come back, so they leave the list.
  meeting.participants = meeting.participants.filter(({ extension }) => extension)
  meeting.status = MeetingStatus.STARTED
  meetings.tell(meeting, 'startEvent', { id: meeting.id })
  const running = meetings.running(meeting.id)
  if (!running) throw new Error('The meeting has not begun')
  return running
}
