// What the session needs of the call history that the PBX keeps.
import type { ProxyRequest } from '#ui/session/cvproxy.wire.ts'

/** The history of one sign-in. */
export interface CallHistoryOfSession {
  startSync(): unknown
  handleSyncFinished(reply: Record<string, unknown>): unknown
  addCallToHistory(call: Record<string, unknown>): unknown
  updateMissedCallsCount(count: number): void
  clearMissedCalls(): void
  clear(): void
}

export interface CallHistory {
  /** A new history for the user who has just signed in. */
  create(link: { send(message: ProxyRequest): void }): CallHistoryOfSession
}
