// What a log entry is made of: its levels and categories, and how both are shown.
import type { LogCategoryName } from '#host/types/logs.ts'

export type { LogCategoryName, LogEntry } from '#host/types/logs.ts'

/** Smaller is more severe. */
export const LogLevel = { ERROR: 0, WARN: 1, INFO: 2, DEBUG: 3 } as const
export type LogLevel = (typeof LogLevel)[keyof typeof LogLevel]

export const LOG_LEVEL_LABELS = { 0: 'ERROR', 1: 'WARN', 2: 'INFO', 3: 'DEBUG' } as const satisfies Record<
  LogLevel,
  string
>

export const LOG_CATEGORY_LABELS: Readonly<Record<LogCategoryName, string>> = {
  sip: 'SIP',
  cvproxy: 'CVProxy',
  chat: 'Chat',
  database: 'Database',
  media: 'Media',
  omni: 'Omni',
  api: 'API',
  app: 'Application',
  crm: 'CRM',
  meeting: 'Meeting',
  system: 'System',
}

/** In the order in which choosers list them. */
export const LOG_CATEGORIES = Object.keys(LOG_CATEGORY_LABELS) as readonly LogCategoryName[]

/** The local time to the millisecond: 09:05:03.042. */
export function timeOfDay(timestamp: number): string {
  const time = new Date(timestamp)
  const digits = (value: number, width = 2) => String(value).padStart(width, '0')
  const clock = [time.getHours(), time.getMinutes(), time.getSeconds()].map((part) => digits(part)).join(':')
  return `${clock}.${digits(time.getMilliseconds(), 3)}`
}
