// What the session needs of the main window's smaller neighbours.
import type { UpdateStatus } from '#host/types/updates.ts'

export interface Attention {
  setReceivedAttentionRequestExtension(extension: string): void
}

/** What a PBX or its reseller calls the product. */
export interface SoftBrand {
  appName?: string
  companyName?: string
  changelogLink?: string
  companyPage?: string
  helpPage?: string
}

export interface Branding {
  /** Null when there is none or it can't be had. `host` is a custom update server, or empty. */
  getSoftBrand(license: string, tenantCode: string, host: string): Promise<SoftBrand | null>
  /** Loads the tenant's style sheet and adds it as the element "brandingStyle", in the background. */
  applyCustomBrandingStyle(serverIp: string, tenantCode: string): void
}

/** Links to customer-relations software. */
export interface Integrations {
  closeLoginPopup(): void
  /** The sign-in window of one integration has closed. */
  handleWindowClosed(integrationName: string): unknown
  matchConferenceParticipant(number: string): unknown
  clearConferenceMatchCache(): void
}

export interface Meetings {
  /** Leaves the meeting that the user is in, if any. */
  leaveServices(): unknown
  clearMeetingInvites(): unknown
  /** The screen or window that the user wants to share. */
  readonly selectedSource?: { readonly id?: string } | null
  /** Forgets all meetings and closes the link to the meeting server. */
  cleanup(): unknown
}

/** The dialogs that any page may open. */
export interface Modals {
  clearState(): void
  hideSmallModals(): void
}

export interface Updates {
  stopQelmUpdatePolling(): void
  /** Asks the host for an update, unless one is downloaded already. */
  triggerQelmUpdateCheck(): void
  readonly updateStatus: UpdateStatus
  /** The user has asked for an update and waits for the answer. */
  manualUpdateCheckPending: boolean
  readonly qelmDeadlinePassed: boolean
  setCheckingForUpdate(isChecking: true): void
  setUpdateAvailable(isAvailable: boolean): void
  setUpdateVersion(version: string): void
  setQelmUpdateInfo(info: { deadline?: number; releaseNotes?: string; link?: string } | null): void
  setUpdateDownloaded(isDownloaded: true): void
  setUpdateDownloadProgress(percent: number): void
  onSuccessfullyUpdated(): void
  setUpdateError(message: string): void
}

export interface UsageReport {
  sendReport(userId: string): Promise<void>
}
