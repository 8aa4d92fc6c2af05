// What the session needs of the main window's smaller neighbours.
import type { branding } from '#ui/about/engine/branding.ts'
import type { feedback, usageReport } from '#ui/about/engine/register.ts'
import type { useCallHistoryDetailsStore } from '#ui/calls/engine/history/callHistoryDetails.ts'
import type { integrations } from '#ui/crm/engine/register.ts'
import type { updates } from '#ui/updates/engine/register.ts'

export type Branding = typeof branding

/** The call of the history that the user looks at. */
export type CallHistoryDetails = ReturnType<typeof useCallHistoryDetailsStore>

export type Feedback = typeof feedback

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

export type UsageReport = typeof usageReport
