// What the menu of somebody in the schedule form offers.
import { t } from '#ui/foundation/internationalisation.ts'
import { removePeople, setRole } from '#ui/meetings/engine/formPeople.ts'
import { MeetingParticipantRole as Role, type MeetingParticipantRecord } from '#ui/meetings/meetings.wire.ts'
import { entriesOf, type MenuEntry } from '#ui/widgets/contextMenu/entries.ts'

export const meetingParticipantEntries = (person: MeetingParticipantRecord): MenuEntry[] =>
  entriesOf([
    person.role === Role.REGULAR && {
      text: t('meeting.assign-coorganizer'),
      icon: 'user-star',
      choose: () => setRole(person, Role.COORGANIZER),
    },
    person.role === Role.COORGANIZER && {
      text: t('meeting.unassign-coorganizer'),
      icon: 'user',
      choose: () => setRole(person, Role.REGULAR),
    },
    {
      text: t('common.remove'),
      icon: 'user-minus',
      isDanger: true,
      choose: () => removePeople('schedulingParticipants', [person]),
    },
  ])
