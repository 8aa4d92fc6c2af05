// The meetings to which somebody has invited the user, since they last looked at the list or answered.
import { t } from '#ui/foundation/internationalisation.ts'
import type { UnreadKind } from '#ui/shell/unread/unreadKinds.ts'
import { engine } from '#ui/state/engines/engines.ts'
import { openRoute } from '#ui/state/routes/navigation.ts'
import { RouteNames } from '#ui/state/routes/routeNames.ts'
import { store } from '#ui/state/store.ts'
import { NavigationTab } from '#ui/state/values.ts'

const count = () => store.state.meeting.meetingInvitations.length

export function showMeetingInvitations(): void {
  void openRoute({ name: RouteNames.MEETING_LIST })
  engine('meetings').clearMeetingInvites()
}

export const meetingInvitations: UnreadKind = {
  tab: NavigationTab.MEETING,
  count,
  entries: () => [
    {
      key: 'meeting-invitations',
      icon: 'video',
      text: t('notifications.meeting-invite', count()),
      count: count(),
      open: showMeetingInvitations,
    },
  ],
  tray: () => ({ numberOfMeetingInvites: count() }),
}
