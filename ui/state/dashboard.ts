// What the dashboards of ring groups and queues share: the choice of what they show and how often, and who is looked at
// closely. Each window has a state of its own, and shares only what `CCLiteStorageService` keeps.
import { defineStore } from 'pinia'
import type { ErgMembershipRecord, MemberEndpointStatus } from '#ui/dashboards/metrics.wire.ts'
import type { QueueRecord, RingGroupRecord } from '#ui/session/configuration.wire.ts'
import { CCLiteStorageService } from '#ui/state/dashboardRecords.ts'

/** Ring groups, or the contact centre's queues. */
export type DashboardMode = 'erg' | 'queue'

/** Somebody who belongs to ring groups. */
export interface ErgMember {
  name: string
  /** The extension. */
  number: string
  enhancedRingGroups: ErgMembershipRecord[]
  phoneStatus: MemberEndpointStatus
  /** In seconds since the epoch; 0 where the PBX doesn't know. */
  inStatusSince: number
  /** Today's numbers of calls; missing until they are known. */
  answeredCalls?: number
  unansweredCalls?: number
}

/** In milliseconds. */
const DEFAULT_REFRESH_RATE = 10_000

const defaultRates = () => ({
  ergWallboardRefreshRate: DEFAULT_REFRESH_RATE,
  queueWallboardRefreshRate: DEFAULT_REFRESH_RATE,
  liveCallsRefreshRate: DEFAULT_REFRESH_RATE,
  membersRefreshRate: DEFAULT_REFRESH_RATE,
})
export type RefreshRates = ReturnType<typeof defaultRates>

export const useDashboardStore = defineStore('dashboard', {
  ends: {
    rest: 'user',
    members: 'link',
    selectedMember: 'link',
    callMonitorInfo: 'link',
  },
  state: () => ({
    /** The user's choices were read from the page storage. */
    dashboardStateLoaded: false,
    selectedMode: 'queue' as DashboardMode,
    /** The ring group and the queue that the dashboards show; null for all. */
    selectedErg: null as RingGroupRecord | null,
    selectedQueue: null as QueueRecord | null,
    refreshRates: defaultRates(),
    members: [] as ErgMember[],
    /** The member whose dialog is open. */
    selectedMember: null as ErgMember | null,
    /** The queue call to which the user listens, with whom it is, and on which extension; empty for none. */
    callMonitorInfo: { callId: '', agentId: '', extension: '' },
  }),
  actions: {
    /** Reads the user's choices once, and then leaves them as they are. */
    loadDashboardStateFromStorage(userId: string) {
      if (this.dashboardStateLoaded) return
      this.dashboardStateLoaded = true
      const { mode, selectedErg, selectedQueue } = CCLiteStorageService.getDashboardState(userId) ?? {}
      if (mode) this.selectedMode = mode === 'erg' ? 'erg' : 'queue'
      this.selectedErg = selectedErg ?? null
      this.selectedQueue = selectedQueue ?? null
      const stored = CCLiteStorageService.getDashboardRefreshRates(userId) ?? {}
      for (const name of Object.keys(this.refreshRates) as (keyof RefreshRates)[])
        this.refreshRates[name] = stored[name] || DEFAULT_REFRESH_RATE
    },
  },
})
