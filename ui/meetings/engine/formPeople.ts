// The people whom the forms for an instant and for a scheduled meeting hold, and who of them may be taken off again.
import { MeetingParticipantRole as Role, type MeetingParticipantRecord } from '#ui/meetings/meetings.wire.ts'
import { keyOfParticipant } from '#ui/meetings/records/meeting.ts'
import { commit, store } from '#ui/state/store.ts'

export type PeopleForm = 'creatingParticipants' | 'schedulingParticipants'

type Named = Pick<MeetingParticipantRecord, 'extension' | 'email'>

const keep = (form: PeopleForm, people: MeetingParticipantRecord[]) =>
  commit('meeting/SET_FIELDS', { [form]: people })

/** Adds people to the form. Those who are in it already stay as they are. */
export function addPeople(form: PeopleForm, added: readonly MeetingParticipantRecord[]): void {
  const present = store.state.meeting[form]
  const known = new Set(present.map(keyOfParticipant))
  keep(form, [...present, ...added.filter((person) => !known.has(keyOfParticipant(person)))])
}

/** A co-organizer takes neither the organizer nor other co-organizers off a meeting that exists. */
export function mayRemove(form: PeopleForm, person: Named): boolean {
  const edit = store.state.meeting.editedMeeting
  if (form === 'creatingParticipants' || !edit) return true
  if (edit.meeting.host_extension === store.state.currentUser.extension) return true
  const key = keyOfParticipant(person)
  const stored = edit.people.find((one) => keyOfParticipant(one) === key)
  return !stored || stored.role === Role.REGULAR
}

/** Takes people off the form, as far as the user may remove them. */
export function removePeople(form: PeopleForm, removed: readonly Named[] = store.state.meeting[form]): void {
  const gone = new Set(removed.filter((person) => mayRemove(form, person)).map(keyOfParticipant))
  keep(
    form,
    store.state.meeting[form].filter((person) => !gone.has(keyOfParticipant(person))),
  )
}

export const mayChangeRole = (person: Named): boolean =>
  store.state.meeting.multipleOrganizersEnabled &&
  !!person.extension &&
  mayRemove('schedulingParticipants', person)

/** Gives somebody a role in the scheduled meeting, and adds them to it if they aren't in it yet. */
export function setRole(person: Named, role: Role): void {
  const key = keyOfParticipant(person)
  addPeople('schedulingParticipants', [{ ...person, role }])
  keep(
    'schedulingParticipants',
    store.state.meeting.schedulingParticipants.map((one) =>
      keyOfParticipant(one) === key ? { ...one, role } : one,
    ),
  )
}
