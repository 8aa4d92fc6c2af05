// How tests hold meetings as colleagues do, and trouble the meeting server's links.
import {
  MeetingParticipantRole,
  MeetingStatus,
  type MeetingChanges,
  type NewMeetingRecord,
} from '#ui/meetings/meetings.wire.ts'
import type { StoredMeeting } from '../meetings/meetings.ts'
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
    meeting.status = MeetingStatus.STARTED
    this.#pbx.meetings.tell(meeting, 'startEvent', { id: meeting.id })
    this.#pbx.meetings.tell(meeting, 'inviteEvent', { id: meeting.id })
  }

  end(meeting: StoredMeeting): void {
    meeting.status = MeetingStatus.ENDED
    this.#pbx.meetings.tell(meeting, 'endEvent', { id: meeting.id })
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
