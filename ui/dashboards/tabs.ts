// The dashboards of the main window, in the order of their tabs. A new one is a line here: its view is loaded with the page,
// and is told its `tabIndex`, by which `useTab` knows whether it shows. One with a table exposes `closeFilter`.
import { defineAsyncComponent, h, type Component } from 'vue'
import { t } from '#ui/foundation/internationalisation.ts'
import EmptyState from '#ui/kit/feedback/EmptyState.vue'
import type { DashboardMode } from '#ui/state/dashboard.ts'
import { store } from '#ui/state/store.ts'

interface DashboardTab {
  id: string
  label: () => string
  view: Component
  inputs?: Record<string, unknown>
  isShown?: () => boolean
  /** The dashboard shows what the contact centre's service knows; the others ask the PBX. */
  asksService?: true
}

const loadingComponent = () => h(EmptyState, { state: 'loading', message: t('dashboard.loading') })
const later = (loader: () => Promise<Component>) => defineAsyncComponent({ loader, loadingComponent })

export const ServiceStrip = defineAsyncComponent(() => import('#ui/dashboards/ServiceStrip.vue'))

// Both modes have the same view, so that it stays when the mode changes.
const wallboard = later(() => import('#ui/dashboards/wallboard/Wallboard.vue'))
const wallboardOf = (mode: DashboardMode): DashboardTab => ({
  id: 'wallboard',
  label: () => t('dashboard.wallboard'),
  view: wallboard,
  inputs: { mode },
  isShown: () => mode === 'erg' || store.getters.isQueueWallboardEnabled,
})

export const dashboardTabs: Record<DashboardMode, readonly DashboardTab[]> = {
  erg: [
    wallboardOf('erg'),
    {
      id: 'live-calls',
      label: () => t('dashboard.live-calls'),
      view: later(() => import('#ui/dashboards/liveCalls/TableLiveCalls.vue')),
    },
    {
      id: 'members',
      label: () => t('dashboard.member', 2),
      view: later(() => import('#ui/dashboards/members/TableMembers.vue')),
    },
  ],
  queue: [
    wallboardOf('queue'),
    {
      id: 'agents',
      label: () => t('cc.agent', 2),
      view: later(() => import('#ui/dashboards/agents/TableAgents.vue')),
      asksService: true,
    },
    {
      id: 'queues',
      label: () => t('cc.queue', 2),
      view: later(() => import('#ui/dashboards/queues/TableQueues.vue')),
      asksService: true,
    },
    {
      id: 'active-conversations',
      label: () => t('cc.active-conversations'),
      view: later(() => import('#ui/dashboards/conversations/TableActiveConversations.vue')),
      asksService: true,
    },
    {
      id: 'closed-conversations',
      label: () => t('cc.closed-conversations'),
      view: later(() => import('#ui/dashboards/conversations/TableClosedConversations.vue')),
      asksService: true,
    },
    {
      id: 'my-performance',
      label: () => t('dashboard.my-performance'),
      view: later(() => import('#ui/dashboards/performance/MyPerformance.vue')),
      asksService: true,
    },
  ],
}
