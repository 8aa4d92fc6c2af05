// The dashboards of the contact centre that can stand in a window of their own.
import type { DashboardWindowType } from '#host/types/windows.ts'

export const dashboardTitles = {
  'wallboard-erg': 'Wallboard - ERGs',
  'wallboard-queue': 'Wallboard - Queues',
  'live-calls': 'Live Calls',
  members: 'Members',
  'completed-calls': 'Completed Calls',
} satisfies Record<DashboardWindowType, string>

export const getDashboardWindowConfig = (kind: DashboardWindowType) =>
  ({
    frameName: `dashboard-${kind}`,
    settingsKey: `dashboard-${kind}-window-bounds`,
    title: dashboardTitles[kind],
  }) as const
