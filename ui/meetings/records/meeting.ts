// A meeting as lists, reminders and details have it, and what its times mean.
import {
  MeetingStatus,
  type MeetingParticipantRecord,
  type MeetingRecord,
} from '#ui/meetings/meetings.wire.ts'

/** The server's record, and what was asked for besides. */
export interface Meeting extends MeetingRecord {
  /** It has what lists lack. */
  isComplete?: boolean
  infoLoadFailed?: boolean
  participantsLoadFailed?: boolean
  /** The numbers by which one dials in. */
  listDID?: string[]
}

const MINUTE = 60_000

/** The instant that a text like "2026-03-05 14:30:00" names in UTC. */
export function instantOf(utcText: string): Date {
  const [year = 0, month = 1, day = 1, hour = 0, minute = 0, second = 0] = utcText.split(/\D+/).map(Number)
  return new Date(Date.UTC(year, month - 1, day, hour, minute, second))
}

/** The other way round. */
export const toUtcText = (instant: Date): string => instant.toISOString().slice(0, 19).replace('T', ' ')

export const localeDate = ({ utc_date_time }: Pick<MeetingRecord, 'utc_date_time'>): Date =>
  instantOf(utc_date_time)

export const endOf = (meeting: Pick<MeetingRecord, 'utc_date_time' | 'duration'>): Date =>
  new Date(localeDate(meeting).getTime() + meeting.duration * MINUTE)

/** A meeting that runs is never over, whatever was planned; one that nobody started is when its time has gone. */
export const isOver = (meeting: Meeting, now: number): boolean =>
  meeting.status === MeetingStatus.ENDED ||
  (meeting.status === MeetingStatus.NOT_STARTED && endOf(meeting).getTime() < now)

const isRunning = ({ status }: Meeting): boolean => status === MeetingStatus.STARTED

/** The running ones first, then by their start. */
export const compareMeetings = (a: Meeting, b: Meeting): number =>
  Number(isRunning(b)) - Number(isRunning(a)) ||
  a.utc_date_time.localeCompare(b.utc_date_time) ||
  a.id.localeCompare(b.id)

/** The whole series, which no list shows: its occurrences stand for it. */
export const isSeries = ({ recurrence, recurring_meeting_id }: MeetingRecord): boolean =>
  Boolean(recurrence && !recurring_meeting_id)

/** A guest from outside, who is known by e-mail address alone. */
export const isExternalParticipant = ({ extension }: Pick<MeetingParticipantRecord, 'extension'>): boolean =>
  !extension

/** What tells one participant from another in a form. */
export const keyOfParticipant = ({
  extension,
  email,
}: Pick<MeetingParticipantRecord, 'extension' | 'email'>): string => extension || (email ?? '').toLowerCase()

/** In English, as all time zones are named there. */
export const timeZoneName = (at: Date): string =>
  new Intl.DateTimeFormat('en', { timeZoneName: 'long' })
    .formatToParts(at)
    .find(({ type }) => type === 'timeZoneName')?.value ?? ''
