// The meetings that the demo begins with: a stand-up on every workday, a public one, one that runs, and many past ones.
import { MeetingStatus, type ChatHistoryRecord } from '#ui/meetings/meetings.wire.ts'
import type { Person } from '#sandbox/company/company.ts'
import type { Meetings, StoredMeeting } from './meetings.ts'
import { MeetingPath } from './paths.ts'
import { readTime, writeTime } from './times.ts'

const HOUR = 3_600_000
const PAST_MEETINGS = 120

const subjects = [
  'Sensor calibration',
  'Price list',
  'Field test',
  'Hiring',
  'Spring fair',
  'Support figures',
]

const files = [
  { source: 'mast.jpg', file_name: 'Station 12', file_extension: 'jpg', file_size: 26_908 },
  { source: 'report.pdf', file_name: 'Acceptance report, pier 3', file_extension: 'pdf', file_size: 0 },
]

function chatOf({ id, participants }: StoredMeeting, begun: number, messages: number): ChatHistoryRecord[] {
  return Array.from({ length: messages }, (_, at) => {
    const { source, ...file } = files[messages - at - 2] ?? { source: '' }
    return {
      id: `${id}-${at}`,
      // Everybody says two things in a row.
      sender_uuid: participants[Math.floor(at / 2) % participants.length]?.uuid ?? '',
      type: source ? 'file' : 'text',
      created_at: writeTime(begun + at * 20_000),
      ...(source
        ? { ...file, file_url: MeetingPath.FILES + source }
        : { body: at % 7 === 0 ? 'Shall we take the next point?' : `Point ${at + 1} is done.` }),
    }
  })
}

export function demoMeetings(meetings: Meetings, everybody: readonly Person[]): void {
  const find = (extension: string) => everybody.find((person) => person.extension === extension)
  const [nora, tomasz] = [find('101'), find('102')]
  if (!nora || !tomasz) throw new Error('The demo has lost its people')
  const at = (hours: number) => writeTime((Math.ceil(Date.now() / HOUR) + hours) * HOUR)
  const guest = { email: 'o.whitcombe@whitcombe-sons.example', name: 'Oliver Whitcombe', role: 10 as const }
  const withTomasz = { participants: [{ extension: tomasz.extension, role: 10 as const }] }

  // The stand-up is some hours away, so that nobody is called away from trying the program.
  const isMorning = Math.abs(new Date().getUTCHours() - 8) <= 3
  const daily = `${writeTime(Date.now() - 24 * HOUR).slice(0, 10)} ${isMorning ? '15' : '09'}:00:00`
  const standUp = meetings.add(nora, {
    ...withTomasz,
    name: 'Stand-up',
    utc_date_time: daily,
    date_time: daily,
    date_time_location: 'Europe/Stockholm',
    duration: 15,
    recurrence: 'FREQ=WEEKLY;INTERVAL=1;BYDAY=MO,TU,WE,TH,FR',
  })
  const moved = meetings.occurrences(standUp.id)[5]
  if (moved) meetings.change(moved.id, { name: 'Stand-up, with the new colleagues' })
  meetings.add(tomasz, {
    participants: [{ extension: nora.extension, role: 10 }],
    name: 'Customers ask, engineers answer',
    utc_date_time: at(26),
    duration: 60,
    is_public: 1,
    description: 'Open to everybody who uses our instruments.',
  })
  for (let index = 0; index < PAST_MEETINGS; index++) {
    // Every tenth meeting begins in the same second as the one before.
    const past = meetings.add(nora, {
      participants: [...withTomasz.participants, ...(index === 0 ? [guest] : [])],
      name: subjects[index % subjects.length] ?? '',
      utc_date_time: at(-24 * (index - (index % 10 === 9 ? 1 : 0)) - 25),
    })
    past.status = MeetingStatus.ENDED
    const begun = readTime(past.utc_date_time)
    meetings.data.chats.set(past.id, chatOf(past, begun, index === 0 ? 130 : 3))
  }
}
