// Figures as the tables of agents and queues show them. What nobody has told is no 0.
import { formatFullDuration, formatTimeDuration } from '#ui/foundation/time/duration.ts'

export const showCount = (count: number | undefined): string => (count === undefined ? '–' : String(count))

/** An average, in seconds. */
export function showAverage(seconds: number | undefined): string {
  if (seconds === undefined) return '–'
  return seconds < 59.5 ? formatFullDuration(seconds) : formatTimeDuration(Math.round(seconds))
}
