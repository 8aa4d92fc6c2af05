// Writes figures for the tables of agents and queues. One that nobody has told is a dash, not a 0.
import { formatFullDuration, formatTimeDuration } from '#ui/foundation/time/duration.ts'

export const showCount = (count: number | undefined): string => (count === undefined ? '–' : String(count))

/** Writes an average, which is given in seconds. */
export function showAverage(seconds: number | undefined): string {
  if (seconds === undefined) return '–'
  return seconds < 59.5 ? formatFullDuration(seconds) : formatTimeDuration(Math.round(seconds))
}
