// What the user may do to another participant of the meeting, as its menu offers it.
import { t } from '#ui/foundation/internationalisation.ts'
import {
  isMuteActionAllowed,
  isReInviteAllowed,
  isRemoveFromAudioActionAllowed,
  isRemoveFromMeetingActionAllowed,
  isUpdateParticipantRoleActionAllowed,
} from '#ui/meetings/engine/roles.ts'
import {
  changeRole,
  mute,
  reinvite,
  removeFromAudio,
  removeFromMeeting,
} from '#ui/meetings/engine/service/moderation.ts'
import type { MeetingParticipant } from '#ui/meetings/engine/session/participantsStore.ts'
import { MeetingParticipantRole } from '#ui/meetings/meetings.wire.ts'
import { entriesOf, type MenuEntry } from '#ui/widgets/contextMenu/entries.ts'

export function participantEntries(participant: MeetingParticipant): MenuEntry[] {
  const leads = participant.role === MeetingParticipantRole.COORGANIZER
  return entriesOf([
    isUpdateParticipantRoleActionAllowed(participant) && {
      text: t(leads ? 'meeting.unassign-coorganizer' : 'meeting.assign-coorganizer'),
      choose: () => changeRole(participant),
    },
    isMuteActionAllowed(participant) && {
      text: t('meeting.mute'),
      choose: participant.audioStatus.mute ? undefined : () => mute(participant),
    },
    isRemoveFromAudioActionAllowed(participant) && {
      text: t('meeting.remove-from-audio'),
      choose: () => removeFromAudio(participant),
    },
    isReInviteAllowed(participant) && {
      text: t('meeting.reinvite'),
      choose: () => reinvite([participant]),
    },
    isRemoveFromMeetingActionAllowed(participant) && {
      text: t('meeting.remove-from-meeting'),
      isDanger: true,
      choose: () => removeFromMeeting(participant),
    },
  ])
}
