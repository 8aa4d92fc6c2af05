// What the user may do to another participant of the meeting. It depends on the roles of both.
import { useOngoingMeetingStore } from '#ui/meetings/engine/session/ongoingStore.ts'
import {
  useParticipantsStore,
  type MeetingParticipant,
} from '#ui/meetings/engine/session/participantsStore.ts'
import { MeetingParticipantRole as Role } from '#ui/meetings/meetings.wire.ts'
import { store } from '#ui/state/store.ts'

type Rule = (target: MeetingParticipant) => boolean

const ownRole = (): Role | undefined => useParticipantsStore().own?.role

const isOrganizer = () => ownRole() === Role.ADMINISTRATOR
const isCoOrganizer = () =>
  ownRole() === Role.COORGANIZER && useOngoingMeetingStore().hasFeature('multipleOrganizers')

/** Organizers may act on everybody, co-organizers only on those who are neither organizer nor co-organizer. */
const canPerformAction: Rule = ({ role }) => isOrganizer() || (isCoOrganizer() && role < Role.COORGANIZER)

export const isUpdateParticipantRoleActionAllowed: Rule = (target) =>
  target.internalUser && canPerformAction(target)

/** The organizer and co-organizers may mute everybody. */
export const isMuteActionAllowed: Rule = ({ presence }) =>
  presence.audio && (isOrganizer() || isCoOrganizer())

export const isRemoveFromAudioActionAllowed: Rule = (target) =>
  target.presence.audio && canPerformAction(target)

export const isRemoveFromMeetingActionAllowed: Rule = canPerformAction

/** Everybody may invite a colleague again who isn't in the meeting. */
export const isReInviteAllowed: Rule = ({ presence, extension }) =>
  store.state.meeting.reinviteParticipantsEnabled &&
  extension !== '' &&
  !Object.values(presence).some((isThere) => isThere)

export const isAnyActionAllowed: Rule = (target) =>
  [
    isUpdateParticipantRoleActionAllowed,
    isMuteActionAllowed,
    isRemoveFromAudioActionAllowed,
    isReInviteAllowed,
    isRemoveFromMeetingActionAllowed,
  ].some((isAllowed) => isAllowed(target))
