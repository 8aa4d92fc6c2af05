// Checks of single screens, after the guard of all.
import type { RouteLocationRaw } from 'vue-router'
import { HOMEPAGE, RouteNames } from '#ui/state/routes/routeNames.ts'
import { laterGetter, store } from '#ui/state/store.ts'

export function dashboardCheck(): RouteLocationRaw | undefined {
  const { isContactCenterEdition, isErgDashboardsEnabled } = store.getters
  return isContactCenterEdition || isErgDashboardsEnabled ? undefined : HOMEPAGE
}

export function liveMeetingCheck(): RouteLocationRaw | undefined {
  const isNoneOngoing = laterGetter('ongoingmeeting/noOngoingMeeting') ?? true
  return isNoneOngoing ? { name: RouteNames.MEETING_LIST } : undefined
}
