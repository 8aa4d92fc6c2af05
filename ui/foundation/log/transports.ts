// Where log entries go: into the page's memory, to the developer's console, to the host and its log file.
import type { DesktopAPI } from '#host/types/desktopApi.ts'
import {
  LOG_CATEGORIES,
  LOG_LEVEL_LABELS,
  LogLevel,
  timeOfDay,
  type LogCategoryName,
  type LogEntry,
} from '#ui/foundation/log/entries.ts'

export interface Transport {
  log(entry: LogEntry): void
}

const DEFAULT_BUFFER_SIZE = 2000

/** A list that drops its oldest tenth when it is full: cheaper than dropping one at every push. */
export class BoundedBuffer<Item> {
  readonly #maxSize: number
  #items: Item[] = []

  constructor(maxSize: number) {
    this.#maxSize = maxSize
  }

  get length(): number {
    return this.#items.length
  }

  push(item: Item): void {
    if (this.#items.length >= this.#maxSize)
      this.#items.splice(0, Math.max(1, Math.floor(this.#maxSize * 0.1)))
    this.#items.push(item)
  }

  /** A copy, oldest first. */
  toArray(): Item[] {
    return [...this.#items]
  }

  clear(): void {
    this.#items = []
  }
}

/** Keeps the newest entries of each category, so that a chatty one doesn't push out the others. */
export class MemoryTransport implements Transport {
  readonly #buffers: ReadonlyMap<LogCategoryName, BoundedBuffer<LogEntry>>
  readonly #listeners = new Set<(entry: LogEntry) => void>()

  constructor(bufferSize = DEFAULT_BUFFER_SIZE) {
    this.#buffers = new Map(LOG_CATEGORIES.map((category) => [category, new BoundedBuffer(bufferSize)]))
  }

  log(entry: LogEntry): void {
    this.#buffers.get(entry.category)?.push(entry)
    for (const listener of this.#listeners)
      try {
        listener(entry)
      } catch {
        // The other listeners still get the entry.
      }
  }

  /** The entries of one category, or those of all categories in the order of their time. */
  getEntries(category?: LogCategoryName): LogEntry[] {
    if (category) return this.#buffers.get(category)?.toArray() ?? []
    return [...this.#buffers.values()]
      .flatMap((buffer) => buffer.toArray())
      .sort((a, b) => a.timestamp - b.timestamp || a.id - b.id)
  }

  /** The returned function ends the subscription. */
  subscribe(listener: (entry: LogEntry) => void): () => void {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  clear(category?: LogCategoryName): void {
    for (const buffer of this.#chosen(category)) buffer.clear()
  }

  getEntryCount(category?: LogCategoryName): number {
    return this.#chosen(category).reduce((sum, buffer) => sum + buffer.length, 0)
  }

  #chosen(category?: LogCategoryName): BoundedBuffer<LogEntry>[] {
    if (!category) return [...this.#buffers.values()]
    const buffer = this.#buffers.get(category)
    return buffer ? [buffer] : []
  }
}

const consoleMethods = ['error', 'warn', 'log', 'debug'] as const

export class ConsoleTransport implements Transport {
  #maxLevel: LogLevel

  constructor(maxLevel: LogLevel = LogLevel.DEBUG) {
    this.#maxLevel = maxLevel
  }

  setMaxLevel(level: LogLevel): void {
    this.#maxLevel = level
  }

  log({ timestamp, level, category, message, data }: LogEntry): void {
    if (level > this.#maxLevel) return
    const details = data && Object.keys(data).length > 0 ? [data] : []
    const prefix = `[${timeOfDay(timestamp)}] [${LOG_LEVEL_LABELS[level]}] [${category}]`
    console[consoleMethods[level]](`${prefix} ${message}`, ...details)
  }
}

/** The host writes the log file and feeds the log viewer's window. */
export class DesktopTransport implements Transport {
  readonly #host: Pick<DesktopAPI, 'sendLog'>

  constructor(host: Pick<DesktopAPI, 'sendLog'>) {
    this.#host = host
  }

  log(entry: LogEntry): void {
    this.#host.sendLog(entry)
  }
}
