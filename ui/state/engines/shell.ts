// What the session needs of the main window's smaller neighbours.
import type { useCallHistoryDetailsStore } from '#ui/calls/engine/history/callHistoryDetails.ts'
import type { integrations } from '#ui/crm/engine/register.ts'
import type { SoftBrand } from '#ui/state/root/rootState.ts'
import type { updates } from '#ui/updates/engine/register.ts'

export interface Branding {
  /** Asks the update server, or the custom one at `host`. An empty record is the answer to any failure. */
  download(
    license: string,
    tenantCode: string,
    options: { host: string },
  ): Promise<{ enabled?: boolean; softbrand?: Record<string, unknown> }>
  constructFromJSONObject(record: Record<string, unknown>): SoftBrand
  /** Loads the tenant's style sheet and adds it as the element "brandingStyle", in the background. */
  applyCustomBrandingStyle(serverIp: string, tenantCode: string): void
}

/** The call of the history that the user looks at. */
export type CallHistoryDetails = ReturnType<typeof useCallHistoryDetailsStore>

/** Links to customer-relations software. */
export type Integrations = typeof integrations

export interface Meetings {
  /** The user is a guest who joined the current meeting by its number or link. */
  getIsExternalJoin(): boolean
  /** Leaves the meeting that the user is in, if any. */
  leaveServices(): unknown
  clearMeetingInvites(): unknown
  /** The screen or window that the user wants to share. */
  readonly selectedSource?: { readonly id?: string } | null
  /** Forgets all meetings and closes the link to the meeting server. */
  cleanup(): unknown
}

export type Updates = typeof updates

export interface UsageReport {
  sendReport(userId: string): Promise<void>
}
