// What the user may do to another participant of the meeting, by both roles.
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

/** Co-organizers leave the organizer and each other alone. */
const canPerformAction: Rule = ({ role }) => isOrganizer() || (isCoOrganizer() && role < Role.COORGANIZER)

export const isUpdateParticipantRoleActionAllowed: Rule = (target) =>
  target.internalUser && canPerformAction(target)

/** Whoever leads may mute everybody. */
export const isMuteActionAllowed: Rule = ({ presence }) =>
  presence.audio && (isOrganizer() || isCoOrganizer())

export const isRemoveFromAudioActionAllowed: Rule = (target) =>
  target.presence.audio && canPerformAction(target)

export const isRemoveFromMeetingActionAllowed: Rule = canPerformAction

/** Everybody may ask a colleague again who isn't there. */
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
