// Log entries on their way to the log file and to the log viewer.
import type { SubscribeWithEvent, SubscribeWithRemover, Unsubscribe } from '#host/types/members.ts'

export type LogCategoryName =
  | 'sip'
  | 'cvproxy'
  | 'chat'
  | 'database'
  | 'media'
  | 'omni'
  | 'api'
  | 'app'
  | 'crm'
  | 'meeting'
  | 'system'

export interface LogEntry {
  /** Unique within one load of the page that wrote it. */
  id: number
  /** Milliseconds since 1970. */
  timestamp: number
  /** 0 error, 1 warning, 2 information, 3 debugging. */
  level: 0 | 1 | 2 | 3
  category: LogCategoryName
  message: string
  data?: Record<string, unknown>
}

export interface LogRequests {
  /** The newest 2000, oldest first. */
  getLogEntries(): LogEntry[]
  getLogVerbose(): boolean
  getLogLevels(): number[] | null
  /** Empty for all. */
  getLogCategory(): string
}

export interface LogNotices {
  sendLog(entry: LogEntry): void
  setLogVerbose(isVerbose: boolean): void
  clearLogs(): void
  syncLogLevels(levels: number[]): void
  syncLogCategory(category: string): void
  updateLogViewerTheme(theme: string): void
}

export interface LogPushes {
  onLogEntryStreamed: [entry: LogEntry]
  onLogCleared: []
  onLogSetVerbose: [isVerbose: boolean]
  onLogViewerTheme: [theme: string]
}

export interface LogListeners {
  onLogEntryStreamed: SubscribeWithRemover<LogPushes['onLogEntryStreamed']>
  onLogCleared: SubscribeWithRemover<LogPushes['onLogCleared']>
  onLogSetVerbose: SubscribeWithRemover<LogPushes['onLogSetVerbose']>
  onLogViewerTheme: SubscribeWithEvent<LogPushes['onLogViewerTheme']>
  offLogViewerTheme: Unsubscribe
}
