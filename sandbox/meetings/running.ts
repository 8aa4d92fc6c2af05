// A meeting that runs: who is in it, and what happens to them. Its rooms, its sound and its chat are views of this.
import { createHmac, randomBytes, randomUUID } from 'node:crypto'
import { EventEmitter } from 'node:events'
import type { AudioStatusRecord, ScreenEvent } from '#ui/meetings/media.wire.ts'
import { MeetingParticipantRole as Role, type MeetingParticipantRecord } from '#ui/meetings/meetings.wire.ts'
import type { Person } from '#sandbox/company/company.ts'
import type { StoredMeeting } from './meetings.ts'
import { filmFor } from './rooms/filmed.ts'

/** How the sandbox plays somebody. */
export interface Acting {
  /** What the camera shows: one of `rooms/films/`. */
  film: string
  hasCamera: boolean
  sharesScreen: boolean
}

export interface Attendee {
  /** The person's id in this meeting. A colleague who comes back has the same one, a guest a new one. */
  readonly uuid: string
  /** Absent for a guest. */
  readonly person: Person | undefined
  /** As the meeting server lists this person. */
  readonly record: MeetingParticipantRecord
  /** The password for the meeting's chat and its sound. */
  readonly password: string
  audio: AudioStatusRecord
  isRecording: boolean
  /** Absent for those who have a client of their own, and for a played person who has left. */
  acting?: Acting | undefined
}

/** What somebody has written, or has done through the chat. */
export interface ChatLine {
  readonly id: string
  /** The attendee's uuid. */
  readonly from: string
  /** In milliseconds since the epoch. */
  readonly at: number
  readonly body?: string
  /** A reaction or a raised hand, as `media.wire.ts` names them. */
  readonly header?: { name: string; value: string }
  /** A file. Its address isn't kept whole, since each reader gets one on the host by which they came. */
  readonly file?: { path: string; size: number }
}

interface RunningMeetingEvents {
  audio: [Attendee, change: Partial<AudioStatusRecord>]
  role: [Attendee]
  /** Somebody has begun or ended a recording. */
  recorders: []
  written: [ChatLine]
  /** Something went from one to another beside the shared screens. */
  screenEvent: [{ to: string; from: string; data: ScreenEvent }]
  /** Somebody whom the sandbox plays has come, has left, or does something else. */
  acted: [Attendee]
  /** What came from a client's microphone, in 20 ms. */
  sound: [Attendee, Int16Array]
  /** An organizer has taken this one out of the sound. */
  unplugged: [Attendee]
  /** An organizer has taken this one out of the meeting. */
  removed: [Attendee]
  ended: []
}

export class RunningMeeting extends EventEmitter<RunningMeetingEvents> {
  readonly meeting: StoredMeeting
  /** Everybody who was let in, by uuid, also before they come and after they have left. */
  readonly attendees = new Map<string, Attendee>()
  /** Oldest first. */
  readonly lines: ChatLine[]
  /** The clients in its rooms, each by its attendee's uuid. While there is none, nobody needs to be played. */
  readonly visits = new Set<{ readonly name: string }>()

  constructor(meeting: StoredMeeting, lines: ChatLine[]) {
    super()
    this.setMaxListeners(0)
    this.meeting = meeting
    this.lines = lines
  }

  /** The uuids of those who record. */
  get recorders(): string[] {
    return [...this.attendees.values()].filter(({ isRecording }) => isRecording).map(({ uuid }) => uuid)
  }

  admit(person: Person, record: MeetingParticipantRecord): Attendee {
    const uuid = (record.uuid ??= randomUUID())
    // The password has to be the same after a restart of the server.
    const password = createHmac('sha256', person.secret).update(uuid).digest('hex')
    return this.attendees.get(uuid) ?? this.#add({ uuid, person, record, password })
  }

  /** Lets a guest in, whose name may be known only later. An e-mail address proves nothing, so it gives nobody a role. */
  admitGuest(email: string, name = ''): Attendee {
    const record = { uuid: randomUUID(), email, name, role: Role.REGULAR }
    this.meeting.participants.push(record)
    const password = randomBytes(16).toString('hex')
    return this.#add({ uuid: record.uuid, person: undefined, record, password })
  }

  /** Finds somebody by uuid, also a colleague who was let in before the server was started anew. */
  find(uuid: string, everybody: readonly Person[]): Attendee | undefined {
    const record = this.meeting.participants.find((one) => one.uuid === uuid)
    const person = record?.extension && everybody.find(({ extension }) => extension === record.extension)
    return this.attendees.get(uuid) ?? (person ? this.admit(person, record) : undefined)
  }

  /** The sandbox plays somebody from now on, or plays them differently. */
  act(attendee: Attendee, change: Partial<Acting> = {}): void {
    const hasCome = !attendee.acting
    attendee.acting = {
      film: filmFor(attendee.person?.extension, this.attendees.size),
      hasCamera: true,
      sharesScreen: false,
      ...attendee.acting,
      ...change,
    }
    this.emit('acted', attendee)
    if (hasCome) this.setAudio(attendee, { audio: true, mute: false, talking: false })
  }

  /** Lets somebody go whom the sandbox plays. */
  leave(attendee: Attendee): void {
    if (!attendee.acting) return
    attendee.acting = undefined
    this.emit('acted', attendee)
  }

  setAudio(attendee: Attendee, change: Partial<AudioStatusRecord>): void {
    // An organizer's mute keeps nobody silent: whoever opens the microphone is heard again.
    const lifted = change.mute === false && { muted_by: undefined }
    attendee.audio = { ...attendee.audio, ...lifted, ...change }
    this.emit('audio', attendee, change)
  }

  /** Takes somebody out of the sound, who stays in the meeting. */
  unplug(attendee: Attendee): void {
    this.emit('unplugged', attendee)
    this.setAudio(attendee, { audio: false, mute: true, talking: false, muted_by: undefined })
  }

  setRecording(attendee: Attendee, isRecording: boolean): void {
    if (attendee.isRecording === isRecording) return
    attendee.isRecording = isRecording
    this.emit('recorders')
  }

  write(from: Attendee, line: Pick<ChatLine, 'body' | 'header' | 'file'> & Partial<ChatLine>): void {
    const written = { id: randomUUID(), at: Date.now(), ...line, from: from.uuid }
    this.lines.push(written)
    this.emit('written', written)
  }

  remove(attendee: Attendee): void {
    this.attendees.delete(attendee.uuid)
    this.setRecording(attendee, false)
    this.leave(attendee)
    this.emit('removed', attendee)
  }

  #add(who: Pick<Attendee, 'uuid' | 'person' | 'record' | 'password'>): Attendee {
    const attendee = {
      ...who,
      audio: { audio: false, mute: true, talking: false },
      isRecording: false,
    }
    this.attendees.set(who.uuid, attendee)
    return attendee
  }
}
