// The text by which somebody is invited to a meeting.
import { d, t, tLabel } from '#ui/foundation/internationalisation.ts'
import { localeDate, type Meeting } from '#ui/meetings/records/meeting.ts'

type Invited = Pick<Meeting, 'name' | 'number' | 'utc_date_time' | 'join_link' | 'listDID'> & {
  is_public: number | boolean
}

export function invitationText(meeting: Invited): string {
  const { name, join_link, number, is_public, listDID = [] } = meeting
  const dialIn = is_public && listDID.length > 0
  return [
    `${tLabel('meeting.subject')} ${name}`,
    `${tLabel('meeting.time')} ${d(localeDate(meeting), 'long')}`,
    ...(join_link ? ['', t('meeting.join-meeting'), join_link] : []),
    '',
    `${tLabel('meeting.meeting-number')} ${number}`,
    ...(dialIn ? ['', tLabel('meeting.dial-number-to-join-meeting'), ...listDID] : []),
  ].join('\n')
}
