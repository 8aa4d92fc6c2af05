// Why the meetings can't be shown or changed just now.
import { t } from '#ui/foundation/internationalisation.ts'
import { store } from '#ui/state/store.ts'

/** Empty while all is well. */
export function meetingTrouble(): string {
  const { connectionError, authorizationError } = store.state.meeting
  if (connectionError) return t('meeting.failed-to-establish-connection-with-meeting')
  return authorizationError
    ? `${t('meeting.failed-to-authorize-to-meeting')} ${t('meeting.please-try-to-logout-and-login-again')}`
    : ''
}
