// What the session needs of the main window's smaller neighbours.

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
}

/** Links to customer-relations software. */
export interface Integrations {
  closeLoginPopup(): void
  matchConferenceParticipant(number: string): unknown
  clearConferenceMatchCache(): void
}

export interface Meetings {
  /** Leaves the meeting that the user is in, if any. */
  leaveServices(): unknown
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
}

export interface UsageReport {
  sendReport(userId: string): Promise<void>
}
