// The page's log: one logger for each category, one method for each level. The host writes the log file.
import type { LogCategoryName, LogEntry } from '#host/types/logs.ts'
import { desktopAPI } from '#ui/foundation/desktop.ts'

/** Smaller is more severe. */
export const LogLevel = { ERROR: 0, WARN: 1, INFO: 2, DEBUG: 3 } as const
export type LogLevel = (typeof LogLevel)[keyof typeof LogLevel]

/** Plain details: they cross the bridge as they are. A failure goes in as text, under `error`. */
type LogData = Record<string, unknown>
type Transport = (entry: LogEntry) => void

const VERBOSE_STORAGE_KEY = 'log-verbose'

class LoggerService {
  readonly sip = new CategoryLogger('sip', this)
  readonly cvproxy = new CategoryLogger('cvproxy', this)
  readonly chat = new CategoryLogger('chat', this)
  readonly database = new CategoryLogger('database', this)
  readonly media = new CategoryLogger('media', this)
  readonly omni = new CategoryLogger('omni', this)
  readonly api = new CategoryLogger('api', this)
  readonly app = new CategoryLogger('app', this)
  readonly crm = new CategoryLogger('crm', this)
  readonly meeting = new CategoryLogger('meeting', this)
  readonly system = new CategoryLogger('system', this)

  readonly #transports: Transport[]
  readonly #minLevel: LogLevel =
    localStorage.getItem(VERBOSE_STORAGE_KEY) === 'true' ? LogLevel.DEBUG : LogLevel.INFO
  #lastId = 0

  constructor(transports: Transport[]) {
    this.#transports = transports
  }

  isEnabled(level: LogLevel): boolean {
    return level <= this.#minLevel
  }

  /** Never fails: what cannot be logged is not worth an error of its own. */
  dispatch(entry: Omit<LogEntry, 'id'>): void {
    if (!this.isEnabled(entry.level)) return
    const numbered = { id: ++this.#lastId, ...entry }
    for (const transport of this.#transports)
      try {
        transport(numbered)
      } catch {
        // The other transports still get the entry.
      }
  }
}

class CategoryLogger {
  readonly #category: LogCategoryName
  readonly #service: LoggerService

  constructor(category: LogCategoryName, service: LoggerService) {
    this.#category = category
    this.#service = service
  }

  /** Ask before building a costly message. */
  isEnabled(level: LogLevel): boolean {
    return this.#service.isEnabled(level)
  }

  error(message: string, data?: LogData): void {
    this.#log(LogLevel.ERROR, message, data)
  }

  warn(message: string, data?: LogData): void {
    this.#log(LogLevel.WARN, message, data)
  }

  info(message: string, data?: LogData): void {
    this.#log(LogLevel.INFO, message, data)
  }

  debug(message: string, data?: LogData): void {
    this.#log(LogLevel.DEBUG, message, data)
  }

  #log(level: LogLevel, message: string, data?: LogData): void {
    const entry = { timestamp: Date.now(), level, category: this.#category, message }
    this.#service.dispatch(data ? { ...entry, data } : entry)
  }
}

const toConsole: Transport = ({ level, category, message, data }) => {
  const write = (['error', 'warn', 'info', 'debug'] as const)[level]
  console[write](`[${category}] ${message}`, ...(data ? [data] : []))
}

const transports: Transport[] = import.meta.env.MODE === 'development' ? [toConsole] : []
if (desktopAPI) transports.push((entry) => desktopAPI?.sendLog(entry))

export const logger = new LoggerService(transports)
