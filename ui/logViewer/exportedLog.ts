// Log entries as text for the clipboard and as a file.
import { LOG_CATEGORY_LABELS, LOG_LEVEL_LABELS, type LogEntry } from '#ui/foundation/log/entries.ts'

/** What JSON can hold of an entry's details; their text form where it can hold nothing. */
function plain(data: unknown): unknown {
  try {
    // The chat's times are 64-bit integers, which JSON doesn't know.
    const text = JSON.stringify(data, (_name, value: unknown) =>
      typeof value === 'bigint' ? String(value) : value,
    )
    return JSON.parse(text)
  } catch {
    return String(data)
  }
}

export function dataText(data: unknown, indent?: number): string {
  const value = plain(data)
  return typeof value === 'string' ? value : JSON.stringify(value, null, indent)
}

/** One line for each entry. */
export function asLines(entries: readonly LogEntry[]): string {
  return entries
    .map(({ timestamp, level, category, message, data }) => {
      const time = new Date(timestamp).toISOString()
      const details = data ? `  ${dataText(data)}` : ''
      return `${time} [${LOG_LEVEL_LABELS[level]}] [${LOG_CATEGORY_LABELS[category]}] ${message}${details}`
    })
    .join('\n')
}

export function asFile(entries: readonly LogEntry[]): { name: string; content: Blob } {
  const records = entries.map((entry) => ({
    ...entry,
    level: LOG_LEVEL_LABELS[entry.level],
    ...(entry.data && { data: plain(entry.data) }),
    time: new Date(entry.timestamp).toISOString(),
  }))
  const now = new Date().toISOString().slice(0, 19).replaceAll(':', '-')
  return {
    name: `logs-${now}.json`,
    content: new Blob([JSON.stringify(records, null, 2)], { type: 'application/json' }),
  }
}
