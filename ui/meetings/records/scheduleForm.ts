// The form in which a meeting is scheduled or edited, and how it becomes what the server gets.
import {
  MeetingParticipantRole,
  type MeetingChanges,
  type MeetingParticipantRecord,
  type MeetingStartFields,
  type NewMeetingRecord,
} from '#ui/meetings/meetings.wire.ts'
import {
  isExternalParticipant,
  keyOfParticipant,
  localeDate,
  toUtcText,
  type Meeting,
} from '#ui/meetings/records/meeting.ts'
import {
  EndOptionEnum,
  recurrenceRule,
  toDateText,
  toTimeText,
  type GeneralRecurringRule,
} from '#ui/meetings/records/recurrence.ts'

export interface ScheduledMeeting {
  name: string
  /** The day in the user's calendar, as "2026-03-05". */
  date: string
  /** The time on the user's clock, as "14:30". */
  time: string
  /** What was typed for date and time and can't be read. */
  unread: { date: string; time: string }
  /** In minutes. */
  duration: number
  isRecurring: boolean
  description: string
  isPublic: boolean
}

export const newScheduledMeeting = (): ScheduledMeeting => ({
  name: '',
  date: toDateText(new Date()),
  time: '00:00',
  unread: { date: '', time: '' },
  duration: 30,
  isRecurring: false,
  description: '',
  isPublic: false,
})

/** Fills a form with a meeting's fields. */
export function formOf(meeting: Meeting): ScheduledMeeting {
  const start = localeDate(meeting)
  return {
    name: meeting.name,
    date: toDateText(start),
    time: toTimeText(start.getHours(), start.getMinutes()),
    unread: { date: '', time: '' },
    duration: meeting.duration,
    isRecurring: false,
    description: meeting.description ?? '',
    isPublic: Boolean(meeting.is_public),
  }
}

export const startOf = ({ date, time }: Pick<ScheduledMeeting, 'date' | 'time'>): Date =>
  new Date(`${date}T${time}`)

/** Gives the start as the server wants it. Only a meeting that begins at once has seconds. */
export function startFields(form: Pick<ScheduledMeeting, 'date' | 'time'>): MeetingStartFields {
  return {
    utc_date_time: toUtcText(startOf(form)),
    date_time: `${form.date} ${form.time.padEnd(8, ':00')}`,
    date_time_location: Intl.DateTimeFormat().resolvedOptions().timeZone,
  }
}

/** Makes the record of somebody who is invited. A guest whose name nobody knows is named by the address. */
const toRecord = ({
  extension,
  email = '',
  name,
  role,
}: MeetingParticipantRecord): MeetingParticipantRecord =>
  extension ? { extension, role } : { email, ...(name ? { name } : { user_id: email }), role }

/** Makes the records of all who are invited, colleagues first. */
export const toRecords = (people: readonly MeetingParticipantRecord[]): MeetingParticipantRecord[] => [
  ...people.filter((person) => !isExternalParticipant(person)).map(toRecord),
  ...people.filter(isExternalParticipant).map(toRecord),
]

export function newMeetingRecord(
  form: ScheduledMeeting,
  people: readonly MeetingParticipantRecord[],
  rule: GeneralRecurringRule,
): Omit<NewMeetingRecord, 'tenant_id'> {
  const { option, until } = rule.endRule
  return {
    name: form.name.trim(),
    ...startFields(form),
    duration: form.duration,
    description: form.description,
    is_public: form.isPublic ? 1 : 0,
    participants: toRecords(people),
    ...(form.isRecurring && { recurrence: recurrenceRule(rule) }),
    // The last occurrence is given with the meeting's own time, or that of the last day would begin after the end.
    ...(form.isRecurring &&
      option === EndOptionEnum.BY && {
        utc_end_date_time: startFields({ date: until, time: form.time }).utc_date_time,
      }),
  }
}

/** Gives only what the user has changed, since a colleague may have changed the rest. */
export function changesOf(before: ScheduledMeeting, after: ScheduledMeeting): MeetingChanges {
  const differs = (...fields: (keyof ScheduledMeeting)[]) =>
    fields.some((field) => before[field] !== after[field])
  return {
    ...(differs('name') && { name: after.name.trim() }),
    ...(differs('description') && { description: after.description }),
    ...(differs('date', 'time') && startFields(after)),
    ...(differs('duration') && { duration: after.duration }),
    ...(differs('isPublic') && { is_public: after.isPublic ? (1 as const) : (0 as const) }),
  }
}

interface PeopleChanges {
  added: MeetingParticipantRecord[]
  removed: MeetingParticipantRecord[]
  roleChanged: MeetingParticipantRecord[]
}

export function peopleChanges(
  before: readonly MeetingParticipantRecord[],
  after: readonly MeetingParticipantRecord[],
): PeopleChanges {
  const earlier = new Map(before.map((person) => [keyOfParticipant(person), person]))
  const later = new Set(after.map(keyOfParticipant))
  return {
    added: toRecords(after.filter((person) => !earlier.has(keyOfParticipant(person)))),
    removed: before.filter((person) => !later.has(keyOfParticipant(person))),
    roleChanged: toRecords(
      after.filter((person) => {
        const known = earlier.get(keyOfParticipant(person))
        return known && !isExternalParticipant(person) && known.role !== person.role
      }),
    ),
  }
}

export const regular = (person: Omit<MeetingParticipantRecord, 'role'>): MeetingParticipantRecord => ({
  ...person,
  role: MeetingParticipantRole.REGULAR,
})

/** Gives the people for a new meeting. The organizer of the one from which they are taken doesn't lead the new one. */
export const peopleOfNew = (people: readonly MeetingParticipantRecord[]): MeetingParticipantRecord[] =>
  people.map((person) => (person.role === MeetingParticipantRole.ADMINISTRATOR ? regular(person) : person))
