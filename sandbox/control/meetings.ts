// How tests hold meetings as colleagues do, and trouble the meeting server's links.
import {
  MeetingParticipantRole,
  type MeetingChanges,
  type NewMeetingRecord,
} from '#ui/meetings/meetings.wire.ts'
import type { Person } from '../company/company.ts'
import { isIn, type StoredMeeting } from '../meetings/meetings.ts'
import type { Attendee, RunningMeeting } from '../meetings/running.ts'
import { writeTime } from '../meetings/times.ts'
import type { Pbx } from '../pbx.ts'
import { findPerson } from './callers.ts'

interface Planned extends Partial<Omit<NewMeetingRecord, 'participants'>> {
  /** Whose meeting it is, and who is asked to it: by e-mail address. */
  host: string
  guests?: string[]
  /** From now. */
  inSeconds?: number
}

export class MeetingControl {
  readonly #pbx: Pbx

  constructor(pbx: Pbx) {
    this.#pbx = pbx
  }

  /** No meetings, in place of the demo's. */
  startWithNothing(): void {
    this.#pbx.meetings.data.meetings.clear()
  }

  /** All clients hear of it. */
  schedule({ host, guests = [], inSeconds = 3600, ...record }: Planned): StoredMeeting {
    const { meetings } = this.#pbx
    const meeting = meetings.add(findPerson(this.#pbx, host), {
      name: 'Meeting',
      utc_date_time: writeTime(Date.now() + inSeconds * 1000),
      ...record,
      participants: guests.map((guest) => ({
        extension: findPerson(this.#pbx, guest).extension,
        role: MeetingParticipantRole.REGULAR,
      })),
    })
    meetings.tell(meeting, 'createEvent', { id: meeting.id })
    return meeting
  }

  /** Everybody in it hears of it. */
  change(meeting: StoredMeeting, payload: MeetingChanges): void {
    this.#pbx.meetings.change(meeting.id, payload)
    this.#pbx.meetings.tell(meeting, 'updateEvent', { id: meeting.id, number: meeting.number, payload })
  }

  /** The organizer begins it, and everybody in it is called. */
  start(meeting: StoredMeeting): void {
    this.#pbx.meetings.start(meeting)
  }

  /** Colleagues come whom the sandbox plays: the invited first, then others. */
  people(meeting: StoredMeeting, count: number): Attendee[] {
    const { meetings, company } = this.#pbx
    const free = company.everybody.filter((person) => meetings.links.of(person).length === 0)
    const isInvited = (person: Person) => isIn(person, meeting)
    const others = free.filter((person) => !isInvited(person))
    const running = this.#running(meeting)
    return [...free.filter(isInvited), ...others].slice(0, count).map((person) => {
      const attendee = meetings.admit(running, person)
      running.act(attendee)
      return attendee
    })
  }

  end(meeting: StoredMeeting): void {
    this.#pbx.meetings.end(meeting)
  }

  #running({ id }: StoredMeeting): RunningMeeting {
    const running = this.#pbx.meetings.running(id)
    if (!running) throw new Error('The meeting has not begun')
    return running
  }

  /** What the server has by now. */
  get stored(): readonly StoredMeeting[] {
    return [...this.#pbx.meetings.data.meetings.values()]
  }

  /** Cuts a person's links to the meeting server alone. */
  disconnect(email: string): void {
    for (const { line } of this.#pbx.meetings.links.of(findPerson(this.#pbx, email))) line.cut()
  }
}
