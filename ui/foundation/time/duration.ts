// Lengths of time as short texts, and read from what a user types into a table's filter.

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

/**
 * "1d 2h", "1h 5 min", "3 min", "< 1 min"; nothing for no time at all. With `parseHtml` the units are marked up as
 * small text; the result holds nothing but numbers and units.
 */
export function formatDuration(timestamp: number, seconds = false, parseHtml = false): string {
  const length = seconds ? timestamp * 1000 : timestamp
  const days = Math.floor(length / DAY)
  const hours = Math.floor((length % DAY) / HOUR)
  const minutes = Math.floor((length % HOUR) / MINUTE)
  if (days === 0 && hours === 0 && minutes === 0) return length >= 1000 ? '< 1 min ' : ''

  const unit = (text: string) => (parseHtml ? `<span class="xs">${text} </span>` : `${text} `)
  const parts = [
    days > 0 && `${days}${unit('d')}`,
    hours > 0 && `${hours}${unit('h')}`,
    minutes > 0 && days === 0 && `${minutes}${parseHtml ? '' : ' '}${unit('min')}`,
  ]
  return parts
    .filter((part) => part !== false)
    .join('')
    .trim()
}

/**
 * "1d 2h" or "5min" in pieces, the largest unit first. Months and years are those of the calendar from 1970 on, and only
 * a span under a minute ever shows its seconds.
 */
export function formatDurationParts(seconds: number, showSeconds = false): string[] {
  const end = new Date(Math.max(0, seconds) * 1000)
  const years = end.getUTCFullYear() - 1970
  const months = end.getUTCMonth()
  const days = end.getUTCDate() - 1
  const isUnderMonth = !years && !months
  const units = {
    y: years,
    mo: months,
    d: days,
    h: isUnderMonth && end.getUTCHours(),
    min: isUnderMonth && !days && end.getUTCMinutes(),
    s: showSeconds && seconds < 60 && end.getUTCSeconds(),
  }
  return Object.entries(units).flatMap(([unit, count]) => (count ? `${count}${unit}` : []))
}

interface TimeDurationOptions {
  /** For a span that nobody knows. */
  emptyText?: string
  compact?: boolean
  /** Shows the seconds of a span under a minute. The compact form never does. */
  showSeconds?: boolean
}

/** "1h 2min", and "<1min" for less. */
export function formatTimeDuration(
  seconds: number | null,
  { emptyText, compact, showSeconds }: TimeDurationOptions = {},
): string {
  if (seconds === null) return emptyText || 'N/A'
  if (compact && seconds === 0) return '0'
  return formatDurationParts(seconds, showSeconds && !compact).join(' ') || '<1min'
}

/** "1h 2min 5s", and "0s" for no time at all. */
export function formatFullDuration(seconds: number): string {
  const whole = Math.max(0, Math.round(seconds))
  const units = { h: Math.floor(whole / 3600), min: Math.floor(whole / 60) % 60, s: whole % 60 }
  const parts = Object.entries(units).flatMap(([unit, count]) => (count ? `${count}${unit}` : []))
  return parts.join(' ') || '0s'
}

interface TimeParts {
  hours?: number
  minutes?: number
  seconds?: number
}

/** The numbers of a text like "1:30:00"; what is no number is NaN, what isn't there is absent. */
function parseTimeStringParts(timeString: string): TimeParts {
  const [hours, minutes, seconds] = timeString.split(':').map((part) => Number.parseInt(part, 10))
  return {
    ...(hours !== undefined && { hours }),
    ...(minutes !== undefined && { minutes }),
    ...(seconds !== undefined && { seconds }),
  }
}

/** NaN for a text that is no time: a filter then lets everything through. */
export function parseTimeStringToSeconds(timeString: string): number {
  const { hours = 0, minutes = 0, seconds = 0 } = parseTimeStringParts(timeString)
  return hours * 3600 + minutes * 60 + seconds
}

/** Whole minutes of "hours:minutes"; 0 for anything else. */
export function parseTimeStringToMinutes(timeString: string): number {
  const { hours = NaN, minutes = NaN } = parseTimeStringParts(timeString)
  return hours * 60 + minutes || 0
}

/** Whole seconds as a running call shows them: 3725 is "1:02:05". */
export function formatClockTime(seconds: number): string {
  const twoDigits = (part: number) => String(Math.floor(part) % 60).padStart(2, '0')
  return `${Math.floor(seconds / 3600)}:${twoDigits(seconds / 60)}:${twoDigits(seconds)}`
}
