// What the root store and its preferences need of the page's engines.

export interface FileSharing {
  cancelAllPendingTransfers(): void
}

/** Numbers and commands that other programs and other tabs hand in. */
export interface ClickToDial {
  /** True for a recording command, whether or not there is a call to record. */
  handleRecordingCommand(payload: string): boolean
  /** Closes this tab, or says where the number went. */
  handleNewTabAfterForward(): void
}

export interface SingleSignOn {
  /** Takes up what the identity provider sent back in the page's address. */
  processSsoLoginParams(parameters: URLSearchParams): Promise<void>
}
