// What the dashboards need to know of the PBX. The main window looks it up in its store, which a dashboard in a window of
// its own doesn't have: that one reads what the main window has stored.
import type { QueueRecord, RingGroupRecord } from '#ui/session/configuration.wire.ts'
import type { Contact } from '#ui/state/directory/contact.ts'

export interface DashboardFacts {
  /** The dashboard is alone in its window. */
  isStandalone: boolean
  ergs: () => readonly RingGroupRecord[]
  queues: () => readonly QueueRecord[]
  findContact: (extension: string) => Contact | undefined
}

export const dashboardFacts: DashboardFacts = {
  isStandalone: false,
  ergs: () => [],
  queues: () => [],
  findContact: () => undefined,
}
