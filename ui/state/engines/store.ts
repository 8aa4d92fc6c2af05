// What the root store and its preferences need of the page's engines.

export interface FileSharing {
  cancelAllPendingTransfers(): void
}

export interface SingleSignOn {
  /** Takes up what the identity provider sent back in the page's address. */
  processSsoLoginParams(parameters: URLSearchParams): Promise<void>
}
