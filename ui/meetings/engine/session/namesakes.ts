// Tells people of one name in a meeting apart: colleagues by the extension, guests by the e-mail address.
import {
  names,
  useParticipantsStore,
  type MeetingParticipant,
} from '#ui/meetings/engine/session/participantsStore.ts'
import { numberBeside } from '#ui/state/directory/namesakes.ts'

/**
 * Gives what tells this person from others of the same name. It is empty where the name is enough, and where nothing more
 * is known, as on a guest's page.
 */
export function signBeside({ displayName: name, extension, email }: MeetingParticipant): string {
  const isNamesake = (other: MeetingParticipant) =>
    other.email !== email && names.compare(other.displayName, name) === 0
  return (
    numberBeside({ name, extension }) ||
    (email && !extension && useParticipantsStore().listed.some(isNamesake) ? email : '')
  )
}

/**
 * Gives the name and what tells it apart as one text. Where a text may be cut off, use `PersonName`, which keeps the sign
 * in view.
 */
export function distinctNameOfParticipant(participant: MeetingParticipant): string {
  const sign = signBeside(participant)
  return sign ? `${participant.displayName} (${sign})` : participant.displayName
}
