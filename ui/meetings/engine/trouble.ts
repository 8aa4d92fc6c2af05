// Why the meetings, or one of them, can't be shown or changed just now.
import { t } from '#ui/foundation/internationalisation.ts'
import { MeetingStatus } from '#ui/meetings/meetings.wire.ts'
import type { Meeting } from '#ui/meetings/records/meeting.ts'
import { store } from '#ui/state/store.ts'

/** Gives the trouble with the meeting server; empty while all is well. */
export function meetingTrouble(): string {
  const { connectionError, authorizationError } = store.state.meeting
  if (connectionError) return t('meeting.failed-to-establish-connection-with-meeting')
  return authorizationError
    ? `${t('meeting.failed-to-authorize-to-meeting')} ${t('meeting.please-try-to-logout-and-login-again')}`
    : ''
}

/**
 * Tells why the user can't go on with what they are about to do to a meeting, as when a colleague has deleted it
 * meanwhile. Empty while the meeting is as it was.
 */
export function lapseOf({ id, name }: Meeting, status: MeetingStatus): string {
  const now = store.state.meeting.meetings.get(id)
  if (now?.status === status) return ''
  const { name: meetingName } = now ?? { name }
  if (!now) return t('meeting.meeting-deleted', { meetingName })
  return now.status === MeetingStatus.STARTED
    ? t('meeting.meeting-begun', { meetingName })
    : t('meeting.the-meeting-has-ended', { meetingNumber: meetingName })
}
