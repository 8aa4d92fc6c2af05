// Checks of single screens, after the guard of all.
import type { RouteLocationRaw } from 'vue-router'
import { canJoinMeetings } from '#ui/meetings/engine/canJoinMeetings.ts'
import { HOMEPAGE, RouteNames } from '#ui/state/routes/routeNames.ts'
import { engine } from '#ui/state/engines/engines.ts'
import { store } from '#ui/state/store.ts'

export function dashboardCheck(): RouteLocationRaw | undefined {
  const { isContactCenterEdition, isErgDashboardsEnabled } = store.getters
  return isContactCenterEdition || isErgDashboardsEnabled ? undefined : HOMEPAGE
}

export function joiningCheck(): RouteLocationRaw | undefined {
  return canJoinMeetings() ? undefined : { name: RouteNames.MEETING_LIST }
}

export function liveMeetingCheck(): RouteLocationRaw | undefined {
  return engine('meetingSession')?.isInMeeting ? undefined : { name: RouteNames.MEETING_LIST }
}
