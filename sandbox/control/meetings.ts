// How tests hold meetings as colleagues do, and trouble the meeting server's links.
import type { ScreenEvent } from '#ui/meetings/media.wire.ts'
import {
  MeetingParticipantRole,
  type MeetingChanges,
  type NewMeetingRecord,
} from '#ui/meetings/meetings.wire.ts'
import type { VideoProfile } from '#ui/meetings/room.wire.ts'
import type { Person } from '#sandbox/company/company.ts'
import { isIn, type StoredMeeting } from '#sandbox/meetings/meetings.ts'
import type { MeetingPath } from '#sandbox/meetings/paths.ts'
import type { RoomKind } from '#sandbox/meetings/rooms/meetingRoom.ts'
import type { Attendee, RunningMeeting } from '#sandbox/meetings/running.ts'
import { writeTime } from '#sandbox/meetings/times.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import { levelOf } from '#sandbox/telephony/media/sound.ts'
import { findPerson } from './callers.ts'
import { PlayedPerson } from './playedPerson.ts'

/** The loudness below which a sound counts as silence; the quietest voices are above it. */
const SILENCE = 0.001

interface Planned extends Partial<Omit<NewMeetingRecord, 'participants'>> {
  /** Whose meeting it is; this person and the guests are given by e-mail address. */
  host: string
  guests?: string[]
  /** In how many seconds it begins. */
  inSeconds?: number
}

export class MeetingControl {
  readonly #pbx: Pbx

  constructor(pbx: Pbx) {
    this.#pbx = pbx
  }

  /** Removes the demo's meetings. */
  startWithNothing(): void {
    this.#pbx.meetings.data.meetings.clear()
  }

  /** Schedules a meeting, of which all clients hear. */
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

  /** Changes a meeting, of which everybody in it hears. */
  change(meeting: StoredMeeting, payload: MeetingChanges): void {
    this.#pbx.meetings.change(meeting.id, payload)
    this.#pbx.meetings.tell(meeting, 'updateEvent', { id: meeting.id, number: meeting.number, payload })
  }

  /** Starts a meeting as its organizer, and everybody who is asked to it is called. */
  start(meeting: StoredMeeting): void {
    this.#pbx.meetings.start(meeting)
  }

  /** Brings so many colleagues in whom the test plays: the invited first, then others. */
  people(meeting: StoredMeeting, count: number): PlayedPerson[] {
    const { meetings, company, lines } = this.#pbx
    // A client that has just signed in has no link to the meeting server yet.
    const users = new Set([...lines].map(({ user }) => user))
    const free = company.everybody.filter(({ email }) => !users.has(email))
    const isInvited = (person: Person) => isIn(person, meeting)
    const others = free.filter((person) => !isInvited(person))
    const running = this.#running(meeting)
    const screens = meetings.roomOf(running, 'screen')
    return [...free.filter(isInvited), ...others]
      .slice(0, count)
      .map((person) => new PlayedPerson(running, screens, meetings.admit(running, person)))
  }

  /** The people in the meeting by their uuids, as the others see them. */
  attendees(meeting: StoredMeeting): ReadonlyMap<string, Attendee> {
    return this.#running(meeting).attendees
  }

  /** A list that gets whatever goes from one to another beside the shared screens, from now on. */
  screenEvents(meeting: StoredMeeting): readonly { to: string; from: string; data: ScreenEvent }[] {
    const events: { to: string; from: string; data: ScreenEvent }[] = []
    this.#running(meeting).on('screenEvent', (event) => void events.push(event))
    return events
  }

  /** The layers of a client's camera or screen that arrive right now. */
  layers(meeting: StoredMeeting, uuid: string, kind: RoomKind = 'webcam'): VideoProfile[] {
    const peer = this.#pbx.meetings.roomOf(this.#running(meeting), kind).peers.get(uuid)
    return [...(peer?.producers.values() ?? [])].flatMap(({ source }) => source.alive ?? [])
  }

  /** How many cameras or screens are sent to a client right now. */
  received(meeting: StoredMeeting, uuid: string, kind: RoomKind = 'webcam'): number {
    const peer = this.#pbx.meetings.roomOf(this.#running(meeting), kind).peers.get(uuid)
    return [...(peer?.consumers.values() ?? [])].filter(({ isReceiving }) => isReceiving).length
  }

  /** A list that gets the time, by `performance.now()`, whenever the meeting hears more than silence from somebody. */
  heard(meeting: StoredMeeting, uuid: string): readonly number[] {
    const times: number[] = []
    this.#running(meeting).on('sound', (attendee, frame) => {
      if (attendee.uuid === uuid && levelOf(frame) > SILENCE) times.push(performance.now())
    })
    return times
  }

  /** Cuts the links of one kind that somebody has to their meeting. They can come back, unless a fault refuses them. */
  cut(email: string, path: (typeof MeetingPath)[keyof typeof MeetingPath]): void {
    for (const line of this.#pbx.lines) if (line.user === email && line.path === path) line.cut()
  }

  /** So many of a hundred packets of all pictures get lost, until it is 0 again. */
  losePackets(percent: number): void {
    this.#pbx.meetings.network.loss = percent / 100
  }

  end(meeting: StoredMeeting): void {
    this.#pbx.meetings.end(meeting)
  }

  /** All meetings that the server has now. */
  get stored(): readonly StoredMeeting[] {
    return [...this.#pbx.meetings.data.meetings.values()]
  }

  /** Cuts a person's links to the meeting server alone. */
  disconnect(email: string): void {
    for (const { line } of this.#pbx.meetings.links.of(findPerson(this.#pbx, email))) line.cut()
  }

  #running({ id }: StoredMeeting): RunningMeeting {
    const running = this.#pbx.meetings.running(id)
    if (!running) throw new Error('The meeting has not begun')
    return running
  }
}
