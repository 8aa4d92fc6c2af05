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

/** The instant that a text like "2026-03-05 14:30:00" names in UTC; long past for any other text. */
export const instantOf = (utcText: string): Date =>
  new Date(Date.parse(`${utcText.slice(0, 19).replace(' ', 'T')}Z`) || 0)

/** The other way round. */
export const toUtcText = (instant: Date): string => instant.toISOString().slice(0, 19).replace('T', ' ')

type Timed = Pick<MeetingRecord, 'utc_date_time'>

/** In milliseconds, by record: those of thousands are asked for whenever one changes, which gets a new record. */
const starts = new WeakMap<Timed, number>()

function startTimeOf(meeting: Timed): number {
  const known = starts.get(meeting)
  if (known !== undefined) return known
  const start = instantOf(meeting.utc_date_time).getTime()
  starts.set(meeting, start)
  return start
}

export const localeDate = (meeting: Timed): Date => new Date(startTimeOf(meeting))

const endTimeOf = (meeting: Timed & Pick<MeetingRecord, 'duration'>) =>
  startTimeOf(meeting) + meeting.duration * MINUTE

export const endOf = (meeting: Parameters<typeof endTimeOf>[0]): Date => new Date(endTimeOf(meeting))

/** A meeting that runs is never over, whatever was planned; one that nobody started is when its time has gone. */
export const isOver = (meeting: Meeting, now: number): boolean =>
  meeting.status === MeetingStatus.ENDED ||
  (meeting.status === MeetingStatus.NOT_STARTED && endTimeOf(meeting) < now)

/** Its time is still to come, whatever has become of it. */
export const isAhead = (meeting: Meeting, now: number): boolean => startTimeOf(meeting) >= now

const isRunning = ({ status }: Meeting): boolean => status === MeetingStatus.STARTED

/** As they are coded: thousands are sorted at every change. */
const compareTexts = (a: string, b: string): number => (a === b ? 0 : a < b ? -1 : 1)

/** The running ones first, then by their start. */
export const compareMeetings = (a: Meeting, b: Meeting): number =>
  Number(isRunning(b)) - Number(isRunning(a)) ||
  compareTexts(a.utc_date_time, b.utc_date_time) ||
  compareTexts(a.id, b.id)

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
